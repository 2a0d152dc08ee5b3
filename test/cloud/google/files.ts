import { randomBytes } from 'node:crypto';
import { appendFileSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Refusal } from './answer.ts';

/** A file of the Drive as Google's API describes it. Records are replaced, never changed, so an old list stays as it was. */
export interface DriveFile {
  kind: 'drive#file';
  id: string;
  name: string;
  mimeType: string;
  parents: string[];
  spaces: string[];
  appProperties: Record<string, string> | undefined;
  trashed: boolean;
  /** Counts every change of the file. */
  version: string;
  createdTime: string;
  modifiedTime: string;
  size: string;
}

/** What a client may say of a file. */
export type Metadata = Partial<Pick<DriveFile, 'name' | 'mimeType' | 'parents' | 'trashed'>> & {
  appProperties?: Record<string, string | null>;
};

const APP_DATA = 'appDataFolder';
/** The hidden folder's own id, which its files name as their parent. */
const APP_DATA_ID = newId();
const CAPACITY = 15 * 2 ** 30;

function newId(): string {
  return `1${randomBytes(24).toString('base64url')}`;
}

/** The app's hidden folder in one writer's Drive. */
export class Files {
  #files = new Map<string, DriveFile>();
  /** The file in which the content of a Drive file lies. */
  #contents = new Map<string, string>();
  #folder: string;
  #written = 0;

  /** Every content that ever arrived stays in `folder`, and what was said of it in `files.log`. */
  constructor(folder: string) {
    this.#folder = folder;
  }

  /** All files, the last changed first. */
  get all(): DriveFile[] {
    return [...this.#files.values()].reverse();
  }

  get(id: string): DriveFile {
    const file = this.#files.get(id);
    if (!file) throw new Refusal(404, 'notFound', `File not found: ${id}.`, 'fileId');
    return file;
  }

  async content(id: string): Promise<Buffer> {
    this.get(id);
    return readFile(this.#contents.get(id)!);
  }

  async create(metadata: Metadata, content: Buffer): Promise<DriveFile> {
    const { parents, name = 'Untitled', mimeType = 'application/octet-stream' } = metadata;
    if (parents?.length !== 1 || (parents[0] !== APP_DATA && parents[0] !== APP_DATA_ID))
      throw new Refusal(403, 'insufficientScopes', 'The granted scopes give access to the app data folder alone.');
    const place = await this.#keep(content);
    const now = new Date().toISOString();
    return this.#store(place, {
      kind: 'drive#file',
      id: newId(),
      name,
      mimeType,
      parents: [APP_DATA_ID],
      spaces: [APP_DATA],
      appProperties: changedProperties(undefined, metadata.appProperties),
      trashed: false,
      version: '1',
      createdTime: now,
      modifiedTime: now,
      size: String(content.length),
    });
  }

  /** Changes what is named: a content, metadata, or both. */
  async update(id: string, metadata: Metadata, content?: Buffer): Promise<DriveFile> {
    this.get(id);
    const place = content ? await this.#keep(content) : undefined;
    const file = this.get(id); // as it is by now, and it may be gone
    const { name = file.name, mimeType = file.mimeType, trashed = file.trashed } = metadata;
    return this.#store(place ?? this.#contents.get(id)!, {
      ...file,
      name,
      mimeType,
      trashed,
      appProperties: changedProperties(file.appProperties, metadata.appProperties),
      version: String(Number(file.version) + 1),
      modifiedTime: new Date().toISOString(),
      size: content ? String(content.length) : file.size,
    });
  }

  /** Deletes it for good, past the bin. */
  delete(id: string): void {
    this.get(id);
    this.#files.delete(id);
  }

  get about(): object {
    const usage = String(this.#usage);
    return {
      kind: 'drive#about',
      user: {
        kind: 'drive#user',
        displayName: 'Ada Writer',
        emailAddress: 'ada@example.com',
        me: true,
        permissionId: '01234567890123456789',
      },
      storageQuota: { limit: String(CAPACITY), usage, usageInDrive: usage, usageInDriveTrash: '0' },
    };
  }

  get #usage(): number {
    return this.all.reduce((sum, { size }) => sum + Number(size), 0);
  }

  async #keep(content: Buffer): Promise<string> {
    const place = join(this.#folder, `content-${++this.#written}`);
    await writeFile(place, content);
    return place;
  }

  #store(place: string, file: DriveFile): DriveFile {
    this.#files.delete(file.id); // and comes last
    this.#files.set(file.id, file);
    this.#contents.set(file.id, place);
    appendFileSync(join(this.#folder, 'files.log'), `${JSON.stringify(file)}\n`);
    return file;
  }
}

/** A property that is set to null is removed. */
function changedProperties(old: DriveFile['appProperties'], changes: Metadata['appProperties']) {
  const properties = Object.entries({ ...old, ...changes }).filter(
    (entry): entry is [string, string] => entry[1] !== null,
  );
  return properties.length ? Object.fromEntries(properties) : undefined;
}
