import { parentPort } from 'node:worker_threads';
import { typst } from './typst.ts';

// Typst in a thread, as a program needs it that must stay free meanwhile.
parentPort?.on('message', (source: string) => {
  typst(source);
  parentPort?.postMessage('done');
});
