import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { UpdateCheckResult } from '../../src/shared/update/types.ts';
import type { Unsaved } from '../../src/window/app/flush.ts';
import { type Prompt, UpdatePrompts } from '../../src/window/updates/updatePrompts.ts';

const offer = (server: 'eu' | 'us', version = '1.2.0') =>
  ({ status: 'available', server, version, current: '1.0.0', releaseDate: '', notes: '', size: 0 }) as const;

/** The prompts of a window; `answers` has what the main process says, by request. */
function open(answers: Record<string, unknown> = {}, unsaved: Unsaved[] = []) {
  const log: string[] = [];
  const invoke = async (channel: string, argument?: unknown) => {
    log.push([channel, argument && JSON.stringify(argument)].filter(Boolean).join(' '));
    const answer = answers[channel];
    return typeof answer === 'function' ? answer(argument) : answer;
  };
  const prompts = new UpdatePrompts({
    invoke: invoke as never,
    toast: (message) => `${log.push(message)}`,
    saveSettings: async (changes) => log.push(`save ${JSON.stringify(changes)}`),
    flushAll: async () => unsaved,
    notice: 0,
  });
  return { prompts, log, view: () => prompts.getView() };
}

const available: Prompt = { kind: 'available', ...offer('eu') };

test('an update is installed once everything is saved', async () => {
  const unsaved: Unsaved[] = [{ what: 'your last edits in Storm', keptAt: '.versions/Storm.md' }];
  const { prompts, log, view } = open({ 'update:download': { ok: true }, 'update:install': {} }, unsaved);
  prompts.open(available);
  await prompts.downloadAndInstall();
  assert.equal(view().phase, 'failed');
  assert.match(view().failure, /your last edits in Storm \(a copy is kept: \.versions\/Storm\.md\)/);
  assert.deepEqual(log, ['update:download {"server":"eu"}']);

  unsaved.pop();
  prompts.open(available);
  await prompts.downloadAndInstall();
  assert.equal(view().phase, 'installing');
  assert.equal(log.at(-1), 'update:install');
});

test('a download whose prompt was replaced installs nothing', async () => {
  const download = Promise.withResolvers<object>();
  const { prompts, log, view } = open({ 'update:download': () => download.promise, 'update:install': {} });
  prompts.open(available);
  const updating = prompts.downloadAndInstall();
  prompts.take({ event: 'update:available', payload: offer('us', '1.3.0') });
  prompts.later();
  download.resolve({ ok: true });
  await updating;
  assert.equal(view().prompt, undefined);
  assert.ok(!log.includes('update:install'));
});

test('the other server is offered for good once it has shown that it has the update', async () => {
  const results: UpdateCheckResult[] = [{ status: 'latest', server: 'us', version: '1.0.0' }, offer('us', '1.2.1')];
  const answers = { 'update:check': () => results.shift(), 'update:download': { ok: false, canFallback: true } };
  const { prompts, log, view } = open(answers);
  prompts.open(available);
  await prompts.switchUpdateServer('us');
  assert.equal(view().switchMessage, 'The United States (Virginia) server does not offer a newer version yet.');
  await prompts.switchUpdateServer('us');
  assert.partialDeepStrictEqual(view().prompt, { home: 'eu', server: 'us', version: '1.2.1' });
  prompts.setRemember(true);
  await prompts.downloadAndInstall();
  assert.ok(log.includes('save {"updateServer":"us"}'));
  assert.equal(view().failure, 'The update could not be downloaded.');
  const saves = log.length;
  await prompts.downloadAndInstall('us');
  assert.deepEqual(log.slice(saves), ['update:download {"server":"us"}']);
});

test('without Europe, the American server is asked only by the writer’s word', async () => {
  const { prompts, log, view } = open({ 'update:check': { status: 'latest', server: 'us', version: '1.0.0' } });
  const question: Prompt = { kind: 'euUnavailable', message: 'No answer.', detail: '' };
  prompts.open(question);
  prompts.setRemember(true);
  await prompts.decideOnUs(false);
  assert.deepEqual(log.splice(0), ['save {"updateFallback":"never"}', 'update:dismiss']);
  prompts.open(question);
  await prompts.decideOnUs(true);
  assert.ok(log.includes('update:check {"server":"us"}'));
  assert.ok(log.includes('You have the latest version (1.0.0).'));
  assert.equal(view().prompt, undefined);
});

test('a window that opens late finds what it was asked', async () => {
  const { prompts, view } = open({ 'update:pending': { event: 'update:stale', payload: { days: 200 } } });
  await prompts.takePending();
  assert.partialDeepStrictEqual(view(), { isUnasked: true, prompt: { kind: 'stale', days: 200 } });
});
