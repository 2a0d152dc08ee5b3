import assert from 'node:assert/strict';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { AiServices, keyOf } from '../../ai/services.ts';
import { nineChapters } from '../characters/castWriter.ts';
import { putFiles } from '../library/shelf.ts';
import { newProgram, type TestProgram } from '../program.ts';

const services = await AiServices.start();
process.env.MARROWLEAF_AI_HOSTS = services.hosts;
after(() => services[Symbol.asyncDispose]());

for (const [what, end, code] of [
  ['AI is switched off', (program) => program.ask('offline:set', 'noai'), 'OFFLINE'],
  [
    'a key is taken out of the settings',
    (program) => program.ask('settings:save', { providers: { openai: { apiKey: '', model: '' } } }),
    'NO_KEY',
  ],
] satisfies [string, (program: TestProgram) => Promise<unknown>, string][])
  test(`when ${what}, a run ends at once with its request, and sends none after it`, async (t) => {
    const program = await newProgram(t);
    for (const id of ['openai', 'google'] as const) program.settings.providers[id].apiKey = keyOf(id);
    await putFiles(program.settings.libraryPath, nineChapters('Two', 'two'));
    const scope = { kind: 'book', id: 'two' } as const;
    services.requests.length = 0;
    services.fail('openai', 'silent');
    const request = { provider: 'openai', model: '', bookIds: ['two'] };
    const start = async () => {
      const reply = await program.ask('characters:runStart', scope, request);
      return reply.ok || reply.error.code;
    };
    assert.deepEqual([await start(), await start()], [true, 'BUSY']);
    while (!services.requests.length) await sleep(20);
    await program.ask('settings:save', { providers: { google: { apiKey: '', model: '' } } });
    assert.equal(program.aiWork.size, 1, 'that key was another one');
    await end(program);
    while (program.aiWork.size) await sleep(20);
    assert.match(program.log.findLast((line) => line.startsWith('characters:run'))!, /"phase":"stopped"/);
    await sleep(300);
    assert.equal(services.requests.length, 1);
    assert.equal(await start(), code);
  });

test('the file for a chat AI is named in its prompt as the writer named it', async (t) => {
  const program = await newProgram(t);
  const { libraryPath } = program.settings;
  await putFiles(libraryPath, nineChapters('Two', 'two'));
  const filePath = join(libraryPath, 'mine.txt');
  const saved = await program.ask('characters:aiSaveUpload', { kind: 'book', id: 'two' }, { bookId: 'two', filePath });
  assert.ok(saved.ok && saved.data?.prompt.includes('`mine.txt` holds'));
  assert.ok((await readdir(libraryPath)).includes('mine.txt'));
});
