import assert from 'node:assert/strict';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { AiServices, keyOf } from '../../ai/services.ts';
import { nineChapters } from '../characters/castWriter.ts';
import { putFiles } from '../library/shelf.ts';
import { newProgram } from '../program.ts';

const services = await AiServices.start();
process.env.MARROWLEAF_AI_HOSTS = services.hosts;
after(() => services[Symbol.asyncDispose]());

test('when AI is switched off, a run ends at once with its request, and sends none after it', async (t) => {
  const program = await newProgram(t);
  program.settings.providers.openai.apiKey = keyOf('openai');
  await putFiles(program.settings.libraryPath, nineChapters('Two', 'two'));
  const scope = { kind: 'book', id: 'two' } as const;
  services.fail('openai', 'silent');
  const request = { provider: 'openai', model: '', bookIds: ['two'] };
  assert.ok((await program.ask('characters:runStart', scope, request)).ok);
  assert.deepEqual(
    await program.ask('characters:runStart', scope, request).then((reply) => !reply.ok && reply.error.code),
    'BUSY',
  );
  while (!services.requests.length) await sleep(20);
  await program.ask('offline:set', 'noai');
  assert.equal(program.aiWork.size, 0);
  assert.match(program.log.findLast((line) => line.startsWith('characters:run'))!, /"phase":"stopped"/);
  await sleep(300);
  assert.equal(services.requests.length, 1);
  const refused = await program.ask('characters:runStart', scope, request);
  assert.equal(!refused.ok && refused.error.code, 'OFFLINE');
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
