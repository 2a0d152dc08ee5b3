import { openSync, readSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import type { DriveFile } from '../src/main/cloud/drive.ts';
import { type HttpAnswer, type HttpClient, http } from '../src/main/cloud/http.ts';

const bytesOf = (body: string | Uint8Array): Buffer =>
  typeof body === 'string' ? Buffer.from(body) : Buffer.from(body.buffer, body.byteOffset, body.length);

const answer = (status: number, body: object | Uint8Array = {}): HttpAnswer => {
  const bytes = body instanceof Uint8Array ? body : Buffer.from(JSON.stringify(body));
  return {
    status,
    headers: { get: () => null },
    arrayBuffer: async () => new Uint8Array(bytes).buffer,
  };
};

/** Google's services without a network: an HTTP client that keeps contents in a folder, many in one file as restic does. */
export function driveFolder(folder: string): HttpClient {
  const files = new Map<string, DriveFile>();
  const places = new Map<string, { at: number; size: number }>();
  const pack = openSync(join(folder, 'pack'), 'w+');
  let end = 0;
  let next = 0;
  const store = (id: string, given: Partial<DriveFile>, bytes: Buffer): DriveFile => {
    const version = String(++next);
    const changed = { version, modifiedTime: new Date().toISOString(), size: String(bytes.length) };
    const file = { ...files.get(id), ...given, ...changed, id } as DriveFile;
    files.set(id, file);
    places.set(id, { at: end, size: bytes.length });
    end += writeSync(pack, bytes, 0, bytes.length, end);
    return file;
  };

  return async (address, { method = 'GET', body = '' }) => {
    const { pathname, searchParams } = new URL(address);
    if (pathname === '/token') return answer(200, { access_token: 'a', refresh_token: 'r', expires_in: 3600 });
    if (pathname.endsWith('/about')) return answer(200, {});
    const id = /\/files\/(.+)$/.exec(pathname)?.[1];
    const bytes = bytesOf(body);
    if (id === undefined && method === 'GET') {
      const from = Number(searchParams.get('pageToken') ?? 0);
      const kind = /value='(\w)'/.exec(searchParams.get('q')!)?.[1];
      const found = [...files.values()].filter((file) => !kind || file.appProperties?.t === kind);
      const more = from + 1000 < found.length && { nextPageToken: String(from + 1000) };
      return answer(200, { files: found.slice(from, from + 1000), ...more });
    }
    if (id === undefined) {
      const head = bytes.indexOf('{');
      const end = bytes.indexOf('\r\n--', head);
      const { name, appProperties } = JSON.parse(bytes.toString('utf8', head, end));
      const content = bytes.subarray(bytes.indexOf('\r\n\r\n', end) + 4, bytes.lastIndexOf('\r\n--'));
      return answer(200, store(String(next).padStart(8, '0'), { name, appProperties }, content));
    }
    if (method === 'PATCH') return answer(200, store(id, {}, bytes));
    if (searchParams.get('alt') !== 'media') return answer(200, files.get(id));
    const { at, size } = places.get(id)!;
    const content = Buffer.alloc(size);
    readSync(pack, content, 0, size, at);
    return answer(200, content);
  };
}

/** The writer's browser: it goes where Google's page sends it. */
export async function follow(address: string): Promise<void> {
  const consent = new URL(address);
  const back = new URL(consent.searchParams.get('redirect_uri')!);
  back.search = new URLSearchParams({ code: 'code', state: consent.searchParams.get('state')! }).toString();
  await (await http(back.href, {})).arrayBuffer();
}
