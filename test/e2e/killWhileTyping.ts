/**
 * Kills the program while a writer types and saves: the chapter's file is always one whole text that stood in the
 * editor.
 *
 * `node test/e2e/killWhileTyping.ts 50` does it fifty times.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { startProgram } from './program.ts';

const HEAD = 'She counted: ';
const CHAPTER = `${HEAD}and slept.${'\n\nThe river went on talking all night, and nobody read the gauge.'.repeat(1000)}\n`;
/** Wherever it is cut off, it tells how far the writer had come. */
const TYPED = Array.from({ length: 500 }, (_, at) => `${at}, `).join('');

export async function killWhileTyping(times: number): Promise<void> {
  await using program = await startProgram({ books: { 'Gauge/01 Night.md': CHAPTER } });
  const file = join(program.bookshelf, 'Gauge/01 Night.md');
  for (let round = 0; round < times; round++) {
    if (round) await program.start();
    await program.page.getByRole('button', { name: 'Continue writing' }).last().click();
    const first = program.page.getByRole('textbox', { name: 'Chapter text' }).locator('p').first();
    await first.click();
    const before = await readFile(file, 'utf8');
    await first.evaluate((paragraph, at) => getSelection()!.collapse(paragraph.firstChild, at), HEAD.length);

    const typing = type(program.page);
    while ((await readFile(file, 'utf8')) === before) await sleep(5);
    await sleep(Math.random() * 500);
    program.process.kill('SIGKILL');
    await once(program.process, 'exit');
    await typing;

    const after = await readFile(file, 'utf8');
    const typed = after.slice(HEAD.length, after.length - before.length + HEAD.length);
    assert.ok(typed && TYPED.startsWith(typed), `not what was typed: ${typed}`);
    assert.ok(after === HEAD + typed + before.slice(HEAD.length), 'the rest of the chapter is not what it was');
  }
}

/** Types and saves until there is no window any more. */
async function type({ keyboard }: Awaited<ReturnType<typeof startProgram>>['page']): Promise<void> {
  try {
    for (const number of TYPED.match(/\d+, /g)!) {
      await keyboard.type(number);
      await keyboard.press('Control+s');
    }
  } catch {
    // killed
  }
}

if (import.meta.main) {
  const times = Number(process.argv[2] ?? 50);
  await killWhileTyping(times);
  console.log(`Killed ${times} times: every file was whole.`);
}
