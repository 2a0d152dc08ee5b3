import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface UpdateServer extends AsyncDisposable {
  url: string;
  /** The addresses that were asked for. */
  asked: string[];
  /** Answers in place of the files until it is undefined again. */
  answer: RequestListener | undefined;
}

export const INSTALLER = Buffer.alloc(300_000, 'a program ');

export const latestYml = (version: string, installer: Buffer = INSTALLER): string => `version: ${version}
releaseDate: 2026-12-01
notes:
  - note: "**Quieter** margins"
  - note: "<b>Plain</b> words"
files:
  - name: Marrowleaf Setup.exe
    size: ${installer.length}
    sha512: ${createHash('sha512').update(installer).digest('hex')}
`;

/** A plain file server with one release in its folder. */
export async function startUpdateServer(version: string): Promise<UpdateServer> {
  const files: Record<string, string | Buffer> = {
    '/win/latest.yml': latestYml(version),
    '/win/Marrowleaf%20Setup.exe': INSTALLER,
  };
  const server = createServer((request, response) => {
    const path = request.url ?? '';
    it.asked.push(path);
    if (it.answer) return it.answer(request, response);
    response.statusCode = path in files ? 200 : 404;
    response.end(files[path]);
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const it: UpdateServer = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/win`,
    asked: [],
    answer: undefined,
    async [Symbol.asyncDispose]() {
      server.closeAllConnections();
      server.close();
    },
  };
  return it;
}
