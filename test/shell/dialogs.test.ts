import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { cancelDialogs, showDialog } from '../../src/shell/dialogs.ts';

const onLinux = { skip: process.platform !== 'linux' };

/** Puts a script of the test's own in the place of zenity; `$folder` is a new folder in it. */
async function scripted(t: TestContext, script: string): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'marrowleaf-dialog-'));
  const { PATH } = process.env;
  t.after(async () => {
    process.env.PATH = PATH;
    await rm(folder, { recursive: true });
  });
  await writeFile(join(folder, 'zenity'), `#!/bin/sh\nfolder="${folder}"\n${script}\n`, { mode: 0o755 });
  process.env.PATH = `${folder}:${PATH}`;
  return folder;
}

test('a dialog that nobody answers ends with the program, as if it was cancelled', onLinux, async (t) => {
  const folder = await scripted(t, 'touch "$folder/open"\nexec sleep 60');
  const answer = showDialog({ kind: 'open', title: 'Choose a cover image' });
  while (!existsSync(join(folder, 'open'))) await sleep(10);
  cancelDialogs();
  assert.deepEqual(await answer, []);
});

test('a name typed without its extension gets it, and replaces no file unasked', onLinux, async (t) => {
  // The first question is answered with Cancel, the next one with Replace.
  const folder = await scripted(
    t,
    `case "$1" in
      --question) echo "$*" >> "$folder/questions"; [ "$(wc -l < "$folder/questions")" -gt 1 ];;
      *) echo "$folder/$(head -n 1 "$folder/typed")"; sed -i 1d "$folder/typed";;
    esac`,
  );
  const types = [{ name: 'Word document', extensions: ['docx'] }];
  const save = async (...typed: string[]) => {
    await writeFile(join(folder, 'typed'), `${typed.join('\n')}\n`);
    const [file = ''] = await showDialog({ kind: 'save', title: 'Export', types });
    return basename(file);
  };
  assert.equal(await save('Tide'), 'Tide.docx');
  assert.equal(await save('Tide.v2'), 'Tide.v2.docx');
  assert.equal(await save('Tide.DOCX'), 'Tide.DOCX');
  assert.equal(existsSync(join(folder, 'questions')), false);

  await writeFile(join(folder, 'Tide.docx'), 'last year’s');
  assert.equal(await save('Tide', 'Other'), 'Other.docx', 'refused, the writer chooses again');
  assert.equal(await save('Tide'), 'Tide.docx');
  assert.match(await readFile(join(folder, 'questions'), 'utf8'), /^(.*"Tide\.docx" already exists.*\n){2}$/);
});
