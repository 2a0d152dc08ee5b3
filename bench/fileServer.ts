import { createReadStream, statSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

// Serves one file, whatever is asked for, in a process of its own: who fetches it pays nothing for the server. Tells its
// port to the process that has forked it, and ends with it.
const file = process.argv[2]!;
const server = createServer((_, response) => {
  response.setHeader('content-length', statSync(file).size);
  createReadStream(file, { highWaterMark: 2 ** 20 }).pipe(response);
});
server.listen(0, '127.0.0.1', () => process.send!((server.address() as AddressInfo).port));
process.once('disconnect', () => process.exit());
