import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { typeset } from '../src/main/pdf/threads/typesetJob.ts';
import { novel } from '../test/fixtures/novel.ts';
import { typstSource } from './typstSource.ts';

// A process that typesets its first novel, with `ours` or `typst`, and prints the milliseconds that this took. Both work
// in a thread that has yet to start, so that the process stays free.

const whole = novel();
const source = typstSource(whole);
const ways = {
  ours: () => typeset('pdf', { manifest: whole.manifest, texts: whole.texts, options: {} }),
  typst() {
    const thread = new Worker(new URL('./typstThread.ts', import.meta.url));
    thread.postMessage(source);
    return once(thread, 'message');
  },
};
const start = performance.now();
await ways[process.argv[2] as keyof typeof ways]();
console.log(performance.now() - start);
process.exit();
