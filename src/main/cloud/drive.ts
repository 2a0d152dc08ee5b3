import { listOf, recordOf, textOf } from '../../shared/book/values.ts';
import { APP_NAME } from '../../shared/brand.ts';
import { reasonOf } from '../disk.ts';
import { DriveError, driveRequests, type RequestOptions, type Sending } from './driveRequests.ts';
import type { HttpAnswer } from './http.ts';
import { BYTES, JSON_TEXT, metadataOf, newFile, SIMPLE_LIMIT } from './newFile.ts';

export const DRIVE_ENDPOINTS = {
  api: 'https://www.googleapis.com/drive/v3',
  upload: 'https://www.googleapis.com/upload/drive/v3',
};

const FILE_FIELDS = 'id,name,version,modifiedTime,size,appProperties';

/** One file of the program's own folder in the writer's Drive. */
export interface DriveFile {
  id: string;
  name: string;
  /** Another one after each change; compared as text. */
  version: string;
  modifiedTime: string;
  size: string;
  appProperties?: Record<string, string>;
}

export interface DriveOptions extends RequestOptions {
  endpoints?: typeof DRIVE_ENDPOINTS;
}

export interface Account {
  email: string;
  name: string;
  /** In bytes; 0 for none. */
  limit: number;
  usage: number;
}

export type DriveClient = ReturnType<typeof createDrive>;

/** A client for the program's own folder in the writer's Drive. It keeps nothing between two requests. */
export function createDrive(options: DriveOptions) {
  const {
    endpoints: { api, upload } = DRIVE_ENDPOINTS,
    log = () => {},
    signal: stopSignal = () => undefined,
  } = options;
  const request = driveRequests(options);

  const ask = (address: string, sent: Sending = {}) => request(address, sent) as Promise<Record<string, unknown>>;
  const askFile = async (address: string, sent: Sending = {}) => (await ask(address, sent)) as unknown as DriveFile;
  const askRaw = (address: string, sent: Sending = {}) =>
    request(address, { ...sent, raw: true }) as Promise<HttpAnswer>;

  const fileAddress = (base: string, id: string, query: Record<string, string> = {}) =>
    `${base}/files${id && `/${encodeURIComponent(id)}`}?${new URLSearchParams(query)}`;

  async function sendLarge(method: 'POST' | 'PATCH', id: string, metadata: object, content: Uint8Array) {
    const start = fileAddress(upload, id, { uploadType: 'resumable', fields: FILE_FIELDS });
    const headers = {
      'Content-Type': JSON_TEXT,
      'X-Upload-Content-Type': BYTES,
      'X-Upload-Content-Length': String(content.length),
    };
    const answer = await askRaw(start, { method, headers, body: JSON.stringify(metadata) });
    await answer.arrayBuffer();
    const place = answer.headers.get('Location') ?? '';
    // The sign-in goes along with the content, so it goes nowhere else.
    if (URL.parse(place)?.origin !== new URL(upload).origin)
      throw new DriveError('HTTP', 'Google Drive did not start the upload.');
    return askFile(place, { method: 'PUT', headers: { 'Content-Type': BYTES }, body: content });
  }

  /** The files of the folder: all, those of one kind, or those of one name. */
  async function list({ kind, name }: { kind?: string; name?: string } = {}): Promise<DriveFile[]> {
    const which = kind ? ` and appProperties has { key='t' and value='${kind}' }` : name ? ` and name = '${name}'` : '';
    const found: DriveFile[] = [];
    for (let pageToken = ''; ; ) {
      const page = await ask(
        fileAddress(api, '', {
          spaces: 'appDataFolder',
          q: `trashed = false${which}`,
          pageSize: '1000',
          fields: `nextPageToken,files(${FILE_FIELDS})`,
          ...(pageToken && { pageToken }),
        }),
      );
      for (const file of listOf(page.files)) found.push(file as DriveFile);
      pageToken = textOf(page.nextPageToken);
      if (!pageToken) return found;
    }
  }

  const meta = (id: string): Promise<DriveFile> => askFile(fileAddress(api, id, { fields: FILE_FIELDS }));

  async function download(id: string): Promise<Uint8Array<ArrayBuffer>> {
    const answer = await askRaw(fileAddress(api, id, { alt: 'media' }));
    try {
      return new Uint8Array(await answer.arrayBuffer());
    } catch (error) {
      stopSignal()?.throwIfAborted();
      log(`download: stopped (${reasonOf(error)})`);
      throw new DriveError(
        'OFFLINE',
        `A download from Google Drive stopped before it finished. Check your internet connection; ${APP_NAME} will try again.`,
      );
    }
  }

  /**
   * Drive takes several files of one name. `once` is for a file that must not be there twice: when an answer got lost, it
   * is looked for before it is sent again, and another one in its place fails with "EXISTS".
   */
  async function create(
    name: string,
    content: Uint8Array,
    appProperties: Record<string, string> = {},
    { once = false } = {},
  ): Promise<DriveFile> {
    const metadata = metadataOf(name, appProperties);
    if (content.length > SIMPLE_LIMIT) return sendLarge('POST', '', metadata, content);
    const settled = async () => {
      const there = await list({ name });
      for (const file of there) if (Buffer.from(await download(file.id)).equals(content)) return file;
      if (there.length) throw new DriveError('EXISTS', 'Another computer has just made this file.');
      return undefined;
    };
    const { type, parts } = newFile(name, [content], appProperties);
    return createReady(type, Buffer.concat(parts), once ? settled : undefined);
  }

  /** Makes a file of which the request has been put together already. */
  const createReady = (type: string, body: Uint8Array, settled?: Sending['settled']): Promise<DriveFile> =>
    askFile(fileAddress(upload, '', { uploadType: 'multipart', fields: FILE_FIELDS }), {
      method: 'POST',
      headers: { 'Content-Type': type },
      body,
      settled,
    });

  /**
   * Replaces a file's content. With `version`, only that version is: when an answer got lost, nothing is sent again over
   * what another computer has written meanwhile, and it fails with "EXISTS".
   */
  function update(id: string, content: Uint8Array, version?: string): Promise<DriveFile> {
    if (content.length > SIMPLE_LIMIT) return sendLarge('PATCH', id, {}, content);
    const settled = async () => {
      if ((await meta(id)).version !== version)
        throw new DriveError('EXISTS', 'Another computer may have changed this file.');
      return undefined;
    };
    return askFile(fileAddress(upload, id, { uploadType: 'media', fields: FILE_FIELDS }), {
      method: 'PATCH',
      headers: { 'Content-Type': BYTES },
      body: content,
      ...(version !== undefined && { settled }),
    });
  }

  /** What is gone already was removed. */
  const remove = (id: string): Promise<void> =>
    ask(`${api}/files/${encodeURIComponent(id)}`, { method: 'DELETE' }).then(
      () => {},
      (error) => {
        if (!isGone(error)) throw error;
      },
    );

  async function about(): Promise<Account> {
    const fields = 'user(emailAddress,displayName),storageQuota(limit,usage)';
    const { user, storageQuota } = await ask(`${api}/about?${new URLSearchParams({ fields })}`);
    const [{ emailAddress, displayName }, { limit, usage }] = [recordOf(user), recordOf(storageQuota)];
    return {
      email: textOf(emailAddress),
      name: textOf(displayName),
      limit: Number(limit) || 0,
      usage: Number(usage) || 0,
    };
  }

  return { list, meta, download, create, createReady, update, remove, about };
}

/** Whether a failure says that the file is not in Drive. */
export const isGone = (error: unknown): boolean => error instanceof DriveError && error.code === 'NOT_FOUND';
