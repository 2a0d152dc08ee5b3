import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';

/** How often a test kills its program; `KILLS=500` makes a long run by hand. */
export const killCount = (usual: number) => Number(process.env.KILLS ?? usual);

/** Runs a program, kills it at some moment after its first word, and gives all that it printed. */
export async function killAtWork(file: string, args: string[], within: number): Promise<string> {
  const program = spawn(process.execPath, [file, ...args], { stdio: ['ignore', 'pipe', 'inherit'] });
  let printed = '';
  program.stdout.on('data', (text) => {
    printed += text;
  });
  const closed = once(program, 'close');
  await Promise.race([once(program.stdout, 'data'), closed]);
  assert.ok(printed, `${file} ended before it did anything.`);
  await sleep(Math.random() * within);
  program.kill('SIGKILL');
  await closed;
  return printed;
}
