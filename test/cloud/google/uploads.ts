import { type Answer, json, Refusal, type Request } from './answer.ts';
import { selectFields } from './fields.ts';
import type { DriveFile, Files, Metadata } from './files.ts';

/** An upload in pieces. */
interface Session {
  /** The file that gets a new content; none for a new file. */
  id: string | undefined;
  metadata: Metadata;
  type: string | undefined;
  total: number | undefined;
  fields: string | null;
  received: Buffer[];
  done?: DriveFile;
}

/** The three ways in which a content comes to the Drive. */
export class Uploads {
  #files: Files;
  #sessions = new Map<string, Session>();

  constructor(files: Files) {
    this.#files = files;
  }

  /** `id` is the file that the content is for; none for a new file. */
  async answer(request: Request, id: string | undefined): Promise<Answer> {
    const { url, headers, body } = request;
    const fields = url.searchParams.get('fields');
    const session = url.searchParams.get('upload_id');
    if (session) return this.#receive(request, session);
    const type = headers['content-type'];
    switch (url.searchParams.get('uploadType')) {
      case 'media':
        return fileAnswer(await this.#put(id, { mimeType: type }, body), fields);
      case 'multipart': {
        const { metadata, content, contentType } = related(body, type ?? '');
        return fileAnswer(await this.#put(id, { mimeType: contentType, ...metadata }, content), fields);
      }
      case 'resumable':
        return this.#begin(request, id);
      default:
        throw new Refusal(400, 'badRequest', 'Unknown upload type.', 'uploadType');
    }
  }

  #put(id: string | undefined, metadata: Metadata, content: Buffer): Promise<DriveFile> {
    return id ? this.#files.update(id, metadata, content) : this.#files.create(metadata, content);
  }

  #begin({ url, headers, body }: Request, id: string | undefined): Answer {
    if (id) this.#files.get(id);
    const length = headers['x-upload-content-length'];
    const name = crypto.randomUUID();
    this.#sessions.set(name, {
      id,
      metadata: body.length ? parsed(body) : {},
      type: headers['x-upload-content-type'] as string | undefined,
      total: length === undefined ? undefined : Number(length),
      fields: url.searchParams.get('fields'),
      received: [],
    });
    const address = new URL(url);
    address.search = String(new URLSearchParams({ uploadType: 'resumable', upload_id: name }));
    return { status: 200, headers: { location: address.href, 'x-guploader-uploadid': name } };
  }

  /** A piece of the content, all of it, or the question how much has arrived. */
  async #receive({ method, headers, body }: Request, name: string): Promise<Answer> {
    const session = this.#sessions.get(name);
    if (!session || method !== 'PUT') throw new Refusal(404, 'notFound', 'Not Found');
    if (session.done) return fileAnswer(session.done, session.fields);
    const range = headers['content-range'];
    const [, from, , total] = /^bytes (?:(\d+)-(\d+)|\*)\/(\d+|\*)$/.exec(range ?? '') ?? [];
    const have = size(session.received);
    if (!range) session.received = [body];
    else if (!total) throw new Refusal(400, 'badRequest', 'Failed to parse Content-Range header.');
    else if (from !== undefined) {
      if (Number(from) > have) throw new Refusal(400, 'badRequest', 'Invalid request. There were bytes missing.');
      session.received = [Buffer.concat(session.received).subarray(0, Number(from)), body];
    }
    if (total && total !== '*') session.total = Number(total);
    const arrived = size(session.received);
    if (range ? arrived !== session.total : session.total !== undefined && arrived < session.total)
      return { status: 308, headers: arrived ? { range: `bytes=0-${arrived - 1}` } : {} };
    if (session.total !== undefined && arrived > session.total)
      throw new Refusal(400, 'badRequest', 'The content is longer than it was said to be.');
    const content = Buffer.concat(session.received);
    session.done = await this.#put(session.id, { mimeType: session.type, ...session.metadata }, content);
    session.received = [];
    return fileAnswer(session.done, session.fields);
  }
}

const size = (pieces: Buffer[]) => pieces.reduce((sum, { length }) => sum + length, 0);

/** Without `fields`, Google names only these. */
export function fileAnswer(file: DriveFile, fields: string | null): Answer {
  return json(selectFields(file, fields ?? 'kind,id,name,mimeType'));
}

export function parsed(body: Buffer): Metadata {
  try {
    return JSON.parse(body.toString());
  } catch {
    throw new Refusal(400, 'parseError', 'Parse Error');
  }
}

/** The two parts of a body of the type multipart/related (RFC 2387). */
function related(body: Buffer, type: string): { metadata: Metadata; content: Buffer; contentType: string | undefined } {
  const boundary = /^multipart\/related;.*\bboundary=("?)([^";]+)\1/i.exec(type)?.[2];
  const parts: { type: string | undefined; content: Buffer }[] = [];
  let at = boundary ? body.indexOf(`--${boundary}`) : -1;
  while (at >= 0) {
    const start = at + boundary!.length + 2;
    const next = body.indexOf(`\r\n--${boundary}`, start);
    if (next < 0) break; // after the last boundary
    const head = body.indexOf('\r\n\r\n', start);
    if (head < 0 || head > next) throw malformed();
    parts.push({
      type: /^content-type: *(.+?)\r?$/im.exec(body.toString('latin1', start, head))?.[1],
      content: body.subarray(head + 4, next),
    });
    at = next + 2;
  }
  const [metadata, media] = parts;
  if (
    parts.length !== 2 ||
    !body
      .subarray(at + boundary!.length + 2)
      .toString()
      .startsWith('--')
  )
    throw malformed();
  return { metadata: parsed(metadata!.content), content: media!.content, contentType: media!.type };
}

const malformed = () => new Refusal(400, 'badRequest', 'Malformed multipart body.');
