import { basename, dirname, extname, resolve } from 'node:path';
import { fileSize, readWhole } from '../../disk.ts';

/** The picture types that are taken, by extension, with the one under which each is stored. */
const PICTURE_TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'png'],
  ['jpg', 'jpg'],
  ['jpeg', 'jpg'],
  ['gif', 'gif'],
  ['webp', 'webp'],
  ['bmp', 'bmp'],
]);

/** The largest picture that is read. */
export const MAX_PICTURE = 60 * 1024 * 1024;

interface FoundPicture {
  name: string;
  ext: string;
  data: Uint8Array;
}

const DATA_ADDRESS = /^data:image\/([\w.+-]+)(?:;[^,]*)?;base64,/i;
/** Another computer, or a device. To look there would go online, and could hand over the writer's login. */
const NETWORK_PATH = /^[\\/]{2}/;
const SCHEME = /^([a-z][a-z\d+.-]*):/i;
const DRIVE_PATH = /^[a-z]:[\\/]/i;

/** The picture that a Markdown file in `folder` names; "web" when it is not on this computer, null when there is none. */
export async function markdownPicture(source: string, folder: string): Promise<FoundPicture | 'web' | null> {
  const address = source.trim();
  const embedded = DATA_ADDRESS.exec(address);
  if (embedded) {
    const ext = PICTURE_TYPES.get(embedded[1]!.toLowerCase());
    const data = Buffer.from(address.slice(embedded[0].length).replace(/\s/g, ''), 'base64');
    return ext && data.length ? { name: `picture.${ext}`, ext, data } : null;
  }
  if (NETWORK_PATH.test(address)) return 'web';
  const scheme = DRIVE_PATH.test(address) ? undefined : SCHEME.exec(address)?.[1]?.toLowerCase();
  if (scheme) return ['http', 'https', 'ftp'].includes(scheme) ? 'web' : null;

  const path = address.replace(/[?#].*$/s, '');
  const ext = PICTURE_TYPES.get(extname(path).slice(1).toLowerCase());
  if (!ext) return null;
  // A chapter of a book names its pictures from the book's folder.
  for (const from of [folder, dirname(folder)]) {
    const file = resolve(from, path);
    const data = await readPicture(file).catch(() => null);
    if (data) return { name: basename(file), ext, data };
  }
  return null;
}

async function readPicture(file: string): Promise<Uint8Array | null> {
  const size = await fileSize(file);
  return size !== null && size <= MAX_PICTURE ? readWhole(file) : null;
}
