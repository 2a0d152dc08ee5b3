import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, rmdirSync, rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { after, beforeEach, type TestContext, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { salvage } from '../../../src/main/indexer/proposals.ts';
import { AiServices, keyOf } from '../../ai/services.ts';
import { newProgram } from '../program.ts';

const services = await AiServices.start();
process.env.MARROWLEAF_AI_HOSTS = services.hosts;
after(() => services[Symbol.asyncDispose]());

const ENTRIES = [
  { heading: 'The Hague', find: ['Hague'], category: 'places', aliases: ['Den Haag'] },
  { heading: 'Vane, Oriel', find: ['Oriel Vane'], category: 'people', seeAlso: ['The Hague'] },
  { heading: 'nowhere', find: ['Atlantis'], category: 'places' },
];
const saying = (entries: unknown) => () => ({ content: `\`\`\`json\n${JSON.stringify({ entries })}\n\`\`\`` });
beforeEach(() => {
  services.requests.splice(0);
  services.say = saying(ENTRIES);
});

const FILLER = 'The water stood still and nobody spoke of it again. ';
const REQUEST = { provider: 'openai', model: '', categories: {}, crossRefs: true, pdf: {} };

/** A book of three parts for the model. */
async function program(t: TestContext) {
  for (const method of ['warn', 'error'] as const) t.mock.method(console, method, () => {});
  const started = await newProgram(t);
  started.settings.providers.openai.apiKey = keyOf('openai');
  const { id } = await started.library.createBook({ title: 'Tide' });
  const dir = join(started.settings.libraryPath, 'Tide');
  const paragraphs = Array.from(
    { length: 20 },
    (_, at) => `${at === 9 ? 'Oriel Vane left The Hague. ' : ''}${FILLER.repeat(100)}`,
  );
  await writeFile(join(dir, 'chapters/tide.md'), `# Tide\n\n${paragraphs.join('\n\n')}\n`);
  assert.ok((await started.ask('book:open', id)).ok);
  const ask = () => started.ask('index:generate', id, REQUEST);
  return { ...started, ask: started.ask, generate: ask, id, file: join(dir, 'index.json') };
}

test('an index is proposed part by part, and its entries can be taken out again', async (t) => {
  const { generate, ask, id, file } = await program(t);
  const [reply, again] = await Promise.all([generate(), generate()]);
  assert.deepEqual(reply, again);
  assert.equal(services.requests.length, 3); // both have waited for the same run
  assert.ok(reply.ok && reply.data?.ok);
  const { preview, entries } = reply.data;
  assert.deepEqual(
    [
      entries,
      ...preview.map(({ heading, text }) => (/^[\w, ]+, \d+\. See also The Hague$/.test(text) ? 'also' : heading)),
    ],
    [3, 'Den Haag', 'The Hague', 'also'],
  );

  const after = async (heading: string) => {
    const removed = await ask('index:removeEntry', id, heading);
    assert.ok(removed.ok && removed.data);
    return [removed.data.entries, ...removed.data.preview.map((row) => row.heading)];
  };
  assert.deepEqual(await after('Den Haag'), [2, 'The Hague', 'Vane, Oriel']);
  assert.deepEqual(await after('Hague'), [1, 'Vane, Oriel']);
  assert.doesNotMatch(readFileSync(file, 'utf8'), /"heading": "The Hague"/);
});

test('a run that fails, is stopped or brings nothing leaves the index as it was', async (t) => {
  const { generate, ask, id, file, aiWork } = await program(t);
  await generate();
  const first = readFileSync(file, 'utf8');
  const failure = async (run = generate()) => {
    const reply = await run;
    return reply.ok && reply.data?.ok === false ? reply.data.error.kind : reply;
  };

  services.say = saying([]);
  assert.equal(await failure(), 'empty');

  services.say = async (_, user) => {
    if (user.includes('number=\\"1\\"') || user.includes('number=\\\\\\"1')) await ask('index:cancel', id);
    return saying(ENTRIES)();
  };
  services.requests.splice(0);
  assert.equal(await failure(), 'cancelled');
  assert.equal(services.requests.length, 1);
  assert.equal(readFileSync(file, 'utf8'), first);

  const { promise: isAsked, resolve: answer } = Promise.withResolvers<void>();
  services.say = async () => {
    if (services.requests.length === 2) await isAsked;
    return saying(ENTRIES)();
  };
  const cancelled = generate();
  while (services.requests.length < 2) await sleep(5);
  await ask('index:cancel', id);
  const again = generate();
  answer();
  assert.equal(await failure(cancelled), 'cancelled');
  assert.ok((await again).ok);
  assert.equal(services.requests.splice(0).length, 3, 'the answers to both cancelled runs are used');
  const before = readFileSync(file, 'utf8');

  services.fail('openai', { status: 400 });
  assert.equal(await failure(), 'bad_request');

  services.requests.splice(0);
  services.fail('openai', 'silent');
  const waiting = generate();
  while (!services.requests.length) await sleep(20);
  await ask('offline:set', 'noai');
  assert.equal(await failure(waiting), 'cancelled');
  assert.equal(aiWork.size, 0);
  assert.equal(readFileSync(file, 'utf8'), before);
});

test('a busy service is waited for until the writer cancels, and what it has answered is not paid for again', async (t) => {
  const { generate, ask, id, file } = await program(t);
  /** Which parts were asked about, the first of them not for the first time. */
  const asked = () =>
    services.requests
      .splice(0)
      .map(({ body }) => Number(/book_part number="(\d)"/.exec(JSON.stringify(body).replaceAll('\\', ''))![1]));
  services.say = (_, user) => {
    if (/number=\W+1\W/.test(user)) services.fail('openai', { status: 429 });
    return saying(ENTRIES)();
  };
  const waiting = generate();
  while (services.requests.length < 2) await sleep(20);
  await sleep(200); // the failure has arrived, and would end the run if that did not wait
  await ask('index:cancel', id);
  const reply = await waiting;
  assert.equal(reply.ok && reply.data?.ok === false && reply.data.error.kind, 'cancelled');
  assert.deepEqual(asked(), [1, 2]);

  services.say = saying(ENTRIES);
  services.fail('openai', { status: 400 });
  await ask('index:generate', id, { ...REQUEST, categories: { people: false } });
  assert.deepEqual(asked(), [1], 'another question');
  await generate();
  assert.deepEqual(asked(), [2, 3]);

  rmSync(file);
  mkdirSync(file); // and nothing can be saved there
  assert.equal((await generate()).ok, false);
  assert.deepEqual(asked(), [1, 2, 3]);
  rmdirSync(file);
  assert.equal((await generate()).ok, true);
  assert.deepEqual(asked(), [], 'only saving had failed');
  await generate();
  assert.deepEqual(asked(), [1, 2, 3], 'the index was made');
});

test('of a book that is deleted while its index is made, nothing more is sent', async (t) => {
  const { generate, file } = await program(t);
  services.say = () => {
    rmSync(dirname(file), { recursive: true, force: true });
    return saying(ENTRIES)();
  };
  const reply = await generate();
  assert.match((reply.ok && reply.data?.ok === false && reply.data.error.message) || '', /could not be found/);
  assert.equal(services.requests.length, 1);
});

test('an answer that was cut short counts as one, also when a later run uses it', async (t) => {
  const { generate } = await program(t);
  services.say = (_, user) => {
    if (/number=\W+2\W/.test(user)) services.fail('openai', { status: 400 });
    return { ...saying(ENTRIES)(), cut: /number=\W+1\W/.test(user) };
  };
  const partsCut = async () => {
    const reply = await generate();
    return reply.ok && reply.data?.ok && reply.data.partsCut;
  };
  assert.equal(await partsCut(), false);
  services.say = saying(ENTRIES);
  assert.equal(await partsCut(), 1);

  services.requests.splice(0);
  services.say = () => ({ ...saying(ENTRIES)(), cut: services.requests.length === 1 });
  assert.equal(await partsCut(), 0);
  const lengths = services.requests.map(({ body }) => (body as Record<string, unknown>).max_completion_tokens);
  assert.deepEqual(lengths, [8000, 16_000, 16_000, 16_000], 'with more room it was whole');
});

test('what is whole in a reply is taken', () => {
  const cases: [reply: string, headings: string[]][] = [
    ['{"entries": [{"heading": "a"}, null, 3, {"heading": "b"}]}', ['a', 'b']],
    ['{"entries": [{"heading": "a", "find": ["{["]}, {"heading": "b", "fi', ['a']],
    ['[{"heading": "a"}]', ['a']],
    ['I found: [{"heading": "a"}, {heading: b}, {"heading": "c"}]', ['a', 'c']],
    ['Nothing here.', []],
  ];
  for (const [reply, headings] of cases)
    assert.deepEqual(
      salvage(reply).map(({ heading }) => heading),
      headings,
    );
});
