import assert from 'node:assert/strict';
import { after, beforeEach, type TestContext, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import type { AiResult, ProviderId } from '../../../src/shared/ai/types.ts';
import type { IpcReply } from '../../../src/shared/channels/index.ts';
import { AiServices, keyOf } from '../../ai/services.ts';
import { newProgram } from '../program.ts';

const services = await AiServices.start();
process.env.MARROWLEAF_AI_HOSTS = services.hosts;
after(() => services[Symbol.asyncDispose]());
beforeEach(() => services.requests.splice(0));

const TEXT = 'The sea was grey and nobody spoke of it. '.repeat(8);
const passage = (provider: ProviderId) => ({ provider, text: TEXT, tone: 'match', before: '', after: '' });

/** How a question failed that was answered all the same. */
const failureOf = (reply: IpcReply<AiResult<object>>) =>
  reply.ok && reply.data?.ok === false ? reply.data.error : null;

async function programWithKeys(t: TestContext) {
  const program = await newProgram(t);
  const { providers, detectors } = program.settings;
  for (const id of ['openai', 'anthropic'] as const) providers[id].apiKey = keyOf(id);
  detectors.pangram.apiKey = keyOf('pangram');
  return program;
}

test('when AI is switched off, every question ends and no service hears more', async (t) => {
  for (const method of ['warn', 'error'] as const) t.mock.method(console, method, () => {});
  const program = await programWithKeys(t);
  services.fail('openai', 'silent');
  services.fail('anthropic', { status: 429, headers: { 'retry-after': '2' } });
  const asked = [
    program.ask('ai:rephrase', passage('openai')),
    program.ask('ai:rephrase', passage('anthropic')),
    program.ask('detector:check', { detector: 'pangram', text: TEXT }), // asks again and again
  ];
  while (services.requests.length < 3) await sleep(20);
  await program.ask('offline:set', 'noai');
  const heard = services.requests.length;
  for (const reply of await Promise.all(asked)) assert.equal(failureOf(reply)?.kind, 'cancelled');
  assert.equal(program.aiWork.size, 0);
  const refused = [
    await program.ask('ai:rephrase', passage('openai')),
    await program.ask('ai:listModels', 'openai'),
    await program.ask('detector:test', 'pangram'),
  ];
  assert.deepEqual(
    refused.map((reply) => !reply.ok && reply.error.code),
    ['OFFLINE', 'OFFLINE', 'OFFLINE'],
  );
  await sleep(2500);
  assert.equal(services.requests.length, heard);
});

test('the log tells of a failure without its words, which can be the writer’s', async (t) => {
  const lines: string[] = [];
  for (const method of ['log', 'warn', 'error'] as const)
    t.mock.method(console, method, (...words: unknown[]) => void lines.push(words.join(' ')));
  const program = await programWithKeys(t);
  const body = { error: { message: `Refused: ${TEXT} ${keyOf('openai')}` } };
  services.fail('openai', { status: 400, body });
  const failure = failureOf(await program.ask('ai:rephrase', passage('openai')));
  assert.match(failure?.message ?? '', /The sea was grey/);
  assert.deepEqual(lines, ['[ai:rephrase] bad_request 400']);
});
