import { readdirSync, readFileSync } from 'node:fs';
import { relative } from 'node:path';
import { isMainThread } from 'node:worker_threads';

// Loaded into the process of each test file. One that waits for what never comes would do so for ever, and nothing would
// name it.
const MINUTES = 10;

/** What a process has started, and what that has in turn. */
function startedBy(pid: string | number): number[] {
  try {
    const threads = readdirSync(`/proc/${pid}/task`);
    const lists = threads.map((thread) => readFileSync(`/proc/${pid}/task/${thread}/children`, 'utf8'));
    const children = lists.join('').split(' ').filter(Boolean).map(Number);
    return children.flatMap((child) => [child, ...startedBy(child)]);
  } catch {
    return []; // it has ended, or this is Windows
  }
}

function giveUp(): void {
  console.error(`${relative('', process.argv[1]!)} has not ended within ${MINUTES} minutes.`);
  for (const pid of startedBy(process.pid))
    try {
      process.kill(pid, 'SIGKILL'); // it would go on, and the run would wait for it
    } catch {} // gone with the one before
  process.exit(1);
}

// The runner itself loads this, too, and so does each thread.
if (process.env.NODE_TEST_CONTEXT && isMainThread) setTimeout(giveUp, MINUTES * 60_000).unref();
