import { parentPort } from 'node:worker_threads';
import { deflateSync } from 'node:zlib';

// A thread that compresses the pages it is sent, and sends them back in the same order.
parentPort?.on('message', (pages: readonly Uint8Array[]) => {
  parentPort?.postMessage(pages.map((page) => deflateSync(page)));
});
