import { parentPort } from 'node:worker_threads';
import { deflateSync } from 'node:zlib';
import { joined, type Pages, parts } from './pages.ts';

// A thread that compresses the pages it is sent, and sends them back in the same order.
parentPort?.on('message', (pages: Pages) => {
  const compressed = joined(parts(pages).map((page) => deflateSync(page)));
  parentPort?.postMessage(compressed, [compressed.bytes.buffer]);
});
