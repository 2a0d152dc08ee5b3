import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { HttpAnswer, HttpClient, HttpRequest } from '../../../src/main/cloud/http.ts';

interface Stored {
  id: string;
  name: string;
  version: string;
  modifiedTime: string;
  size: string;
  appProperties?: Record<string, string>;
}

/** A request as a test sees it: "PATCH b_", "GET list", "POST o_". */
export interface Seen {
  what: string;
  count: number;
}

/** What becomes of a request: it fails before or after it took effect, or has another answer. */
export type Fault = { cut: 'before' | 'after' } | { status: number; body?: object } | { spoil: true } | undefined;

export interface DriveFolder {
  http: HttpClient;
  files: Map<string, Stored>;
  contentOf(id: string): Buffer;
  /** Asked for every request; undefined lets it pass. */
  fault?: (seen: Seen) => Fault;
  count: number;
}

const answer = (status: number, body: object | Uint8Array = {}, headers: Record<string, string> = {}): HttpAnswer => {
  const bytes = body instanceof Uint8Array ? body : Buffer.from(JSON.stringify(body));
  return {
    status,
    headers: { get: (name) => headers[name] ?? null },
    arrayBuffer: async () => new Uint8Array(bytes).buffer,
  };
};

/** Google's services without a network: an HTTP client that keeps files in a folder, or in memory without one. */
export function driveFolder(folder?: string): DriveFolder {
  const files = new Map<string, Stored>();
  const contents = new Map<string, Buffer>();
  let next = 0;
  const put = (id: string, bytes: Buffer) => {
    if (folder) writeFileSync(join(folder, id), bytes);
    else contents.set(id, bytes);
  };
  const contentOf = (id: string) => (folder ? readFileSync(join(folder, id)) : contents.get(id)!);
  const store = (id: string, given: Partial<Stored>, bytes: Buffer): Stored => {
    const file = { ...(files.get(id) as Stored), ...given, id, version: String(++next) };
    Object.assign(file, { modifiedTime: new Date().toISOString(), size: String(bytes.length) });
    files.set(id, file);
    put(id, bytes);
    return file;
  };

  const serve = (address: URL, { method = 'GET', body = '' }: HttpRequest): HttpAnswer => {
    const { pathname, searchParams } = address;
    if (pathname === '/token')
      return answer(200, { access_token: 'access', refresh_token: 'refresh', expires_in: 3600 });
    if (pathname.endsWith('/about'))
      return answer(200, { user: { emailAddress: 'ann@example.com' }, storageQuota: { usage: '1' } });
    const id = decodeURIComponent(/\/files\/(.+)$/.exec(pathname)?.[1] ?? '');
    const bytes = Buffer.from(body as Uint8Array);
    if (!id && method === 'GET') {
      const from = Number(searchParams.get('pageToken') ?? 0);
      const page = [...files.values()].slice(from, from + 1000);
      return answer(200, { files: page, ...(from + 1000 < files.size && { nextPageToken: String(from + 1000) }) });
    }
    if (!id) {
      const head = bytes.indexOf('{');
      const end = bytes.indexOf('\r\n--', head);
      const metadata = JSON.parse(bytes.toString('utf8', head, end));
      const start = bytes.indexOf('\r\n\r\n', end) + 4;
      const content = Buffer.from(bytes.subarray(start, bytes.lastIndexOf('\r\n--')));
      const name = `id${String(files.size + ++next).padStart(8, '0')}`;
      return answer(200, store(name, { name: metadata.name, appProperties: metadata.appProperties }, content));
    }
    const file = files.get(id);
    if (!file) return answer(404, { error: { message: 'File not found' } });
    if (method === 'DELETE') {
      files.delete(id);
      contents.delete(id);
      if (folder) rmSync(join(folder, id));
      return answer(204);
    }
    if (method === 'PATCH') return answer(200, store(id, {}, bytes));
    return searchParams.get('alt') === 'media' ? answer(200, contentOf(id)) : answer(200, file);
  };

  const drive: DriveFolder = {
    files,
    contentOf,
    count: 0,
    async http(address, request) {
      request.signal?.throwIfAborted();
      const url = new URL(address);
      const id = /\/files\/(.+)$/.exec(url.pathname)?.[1] ?? '';
      const created = /"name":"(\w\w)/.exec(
        Buffer.from((request.body ?? '') as Uint8Array).toString('latin1', 0, 400),
      )?.[1];
      const what = `${request.method ?? 'GET'} ${files.get(id)?.name.slice(0, 2) ?? created ?? url.pathname.split('/').at(-1)}`;
      const fault = drive.fault?.({ what, count: ++drive.count });
      if (fault && 'status' in fault) return answer(fault.status, fault.body);
      const cut = fault && 'cut' in fault ? fault.cut : undefined;
      const broken = Object.assign(new Error('socket hang up'), { code: 'ECONNRESET' });
      if (cut === 'before') throw broken;
      const given = serve(url, request);
      if (cut === 'after') throw broken;
      if (!fault) return given;
      const bytes = Buffer.from(await given.arrayBuffer());
      if (url.searchParams.get('alt') === 'media') bytes[bytes.length >> 1]! ^= 1;
      return { ...given, arrayBuffer: async () => new Uint8Array(bytes).buffer };
    },
  };
  return drive;
}
