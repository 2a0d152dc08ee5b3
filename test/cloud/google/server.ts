import { appendFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Answer, json, Refusal, type Request } from './answer.ts';
import { answerInstead, type Failure, type Fault, Faults, type Operation, spoiled } from './faults.ts';
import { selectFields } from './fields.ts';
import { type DriveFile, Files } from './files.ts';
import { Lists } from './lists.ts';
import { page, SignIn } from './signIn.ts';
import { fileAnswer, parsed, Uploads } from './uploads.ts';

// Google's sign-in and Drive, as their public documentation describes them, in a process of their own.
// `../google.ts` starts it and gives it its orders.

const folder = process.argv[2]!;
const files = new Files(folder);
const uploads = new Uploads(files);
const lists = new Lists();
const signIn = new SignIn();
const faults = new Faults();
/** The Drive as it was at the last list. */
let listed: DriveFile[] = [];
let seen: Operation[] = [];
let delay = 0;

export const orders = {
  fail: (fault: Fault) => faults.add(fault),
  mend: () => faults.clear(),
  expire: () => signIn.expire(),
  revoke: () => signIn.revoke(),
  delay: (milliseconds: number) => {
    delay = milliseconds;
  },
  /** What was asked since the last time. */
  seen: () => {
    const before = seen;
    seen = [];
    return before;
  },
  files: () => files.all,
  content: (id: string) => files.content(id),
};
export type Orders = typeof orders;

const DRIVE = '/drive/v3';
const UPLOAD = `/upload${DRIVE}`;

function operationOf({ method, url }: Request): Operation | undefined {
  const { pathname: path, searchParams: query } = url;
  if (path === '/o/oauth2/v2/auth') return 'consent';
  if (path === '/token') return 'token';
  if (path === `${DRIVE}/about`) return 'about';
  const [, base, id] = /^((?:\/upload)?\/drive\/v3)\/files(?:\/([^/]+))?$/.exec(path) ?? [];
  if (!base) return undefined;
  if (base === UPLOAD && query.get('uploadType') === 'resumable' && !query.has('upload_id')) return 'begin upload';
  if (method === 'POST' || (method === 'PUT' && !id)) return 'create';
  if (method === 'PATCH' || method === 'PUT') return 'update';
  if (method === 'DELETE') return 'delete';
  return id ? (query.get('alt') === 'media' ? 'download' : 'meta') : 'list';
}

/** Does what is asked. */
async function carryOut(request: Request, operation: Operation, fault: Failure | undefined): Promise<Answer> {
  if (operation === 'consent') return signIn.consent(request, fault === 'denied');
  if (operation === 'token') return signIn.token(request);
  const { url, body } = request;
  const query = url.searchParams;
  const fields = query.get('fields');
  const name = /\/files\/([^/]+)$/.exec(url.pathname)?.[1];
  const id = name && decodeURIComponent(name);
  if (!query.has('upload_id')) signIn.check(request); // the address of an upload is its own key
  if (url.pathname.startsWith(UPLOAD)) return uploads.answer(request, id);
  switch (operation) {
    case 'about':
      if (!fields) throw new Refusal(400, 'required', "The 'fields' parameter is required for this method.", 'fields');
      return json(selectFields(files.about, fields));
    case 'list': {
      const now = fault === 'other order' ? files.all.sort(() => Math.random() - 0.5) : files.all;
      const answer = lists.answer(query, fault === 'late list' ? listed : now);
      if (!query.has('pageToken')) listed = now;
      return json(selectFields(answer, fields ?? 'kind,incompleteSearch,nextPageToken,files(kind,id,name,mimeType)'));
    }
    case 'download':
      return {
        status: 200,
        headers: { 'content-type': files.get(id!).mimeType },
        body: await files.content(id!),
      };
    case 'meta':
      return fileAnswer(files.get(id!), fields);
    case 'delete':
      files.delete(id!);
      return { status: 204 };
    default:
      return fileAnswer(
        await (id ? files.update(id, parsed(body)) : files.create(parsed(body), Buffer.alloc(0))),
        fields,
      );
  }
}

async function handle(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
  const url = new URL(incoming.url!, `http://${incoming.headers.host}`);
  const request: Request = { method: incoming.method!, url, headers: incoming.headers, body: Buffer.alloc(0) };
  const operation = operationOf(request);
  if (!operation) return deliver(response, page(404, 'Error 404 (Not Found)'));
  seen.push(operation);
  appendFileSync(join(folder, 'requests.log'), `${request.method} ${url.href} ${JSON.stringify(request.headers)}\n`);
  const fault = faults.next(operation);
  if (fault === 'cut before') return cut(response);
  request.body = await buffer(incoming);
  for (const start = performance.now(); performance.now() - start < delay; ) await sleep(10);
  if (fault === 'silent') return;
  const answer =
    answerInstead(fault, operation) ??
    (await carryOut(request, operation, fault).catch((error: unknown) => {
      if (error instanceof Refusal) return error.answer;
      throw error;
    }));
  if (fault === 'silent after') return;
  if (fault === 'cut after') return cut(response);
  if (fault === 'error after') return deliver(response, answerInstead('server error', operation)!);
  if (fault === 'wrong bytes') return deliver(response, spoiled(answer, operation));
  if (fault !== 'cut halfway') return deliver(response, answer);
  const { status, headers, body = Buffer.alloc(0) } = answer;
  response.writeHead(status, { ...headers, 'content-length': body.length });
  response.write(body.subarray(0, body.length >> 1), () => cut(response));
}

function deliver(response: ServerResponse, { status, headers, body = Buffer.alloc(0) }: Answer): void {
  response.writeHead(status, { ...headers, ...(status !== 204 && { 'content-length': body.length }) });
  response.end(body);
}

const cut = (response: ServerResponse) => void response.destroy();

const server = createServer((incoming, response) => {
  handle(incoming, response).catch((error) => {
    // A client that went away in the middle is no fault of this server.
    if (!incoming.destroyed || incoming.complete) console.error(error);
    response.destroy();
  });
});
// Clients keep their connections, and must not meet one that is just being closed.
server.keepAliveTimeout = 600_000;
server.requestTimeout = 0;
server.listen(0, '127.0.0.1', () => process.send!({ port: (server.address() as AddressInfo).port }));

process.on('message', async ({ number, name, args }: { number: number; name: keyof Orders; args: unknown[] }) => {
  const order = orders[name] as (...args: unknown[]) => unknown;
  process.send!({ number, result: await order(...args) });
});
process.on('disconnect', () => process.exit());
