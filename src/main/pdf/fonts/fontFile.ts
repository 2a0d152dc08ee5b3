import { closeSync, fstatSync, openSync, readSync, statSync } from 'node:fs';

/** How TrueType and OpenType fonts begin, and a collection of them. */
const FONT = new Set([0x00010000, 0x4f54544f, 0x74727565]);
const COLLECTION = 0x74746366;
/** The tables that no text can be set without. */
const NEEDED = ['cmap', 'head', 'hhea', 'hmtx', 'maxp'];

/** Whether a file holds a whole font, by its table of contents. */
export function isFontFile(file: string): boolean {
  let descriptor: number | undefined;
  try {
    if (!statSync(file).isFile()) return false; // to open a pipe is to wait for whoever writes to it
    descriptor = openSync(file, 'r');
    return holdsFont(descriptor);
  } catch {
    return false;
  } finally {
    if (descriptor !== undefined) closeSync(descriptor);
  }
}

function holdsFont(descriptor: number): boolean {
  const { size } = fstatSync(descriptor);
  const read = (at: number, length: number): Buffer => {
    const bytes = Buffer.alloc(length);
    readSync(descriptor, bytes, 0, length, at);
    return bytes;
  };
  const isCollection = read(0, 4).readUInt32BE() === COLLECTION;
  const start = isCollection ? read(12, 4).readUInt32BE() : 0;
  const head = read(start, 6);
  if (!FONT.has(head.readUInt32BE())) return false;

  const count = head.readUInt16BE(4);
  const tables = read(start + 12, 16 * count);
  const names = new Set<string>();
  for (let at = 0; at < tables.length; at += 16) {
    const end = tables.readUInt32BE(at + 8) + tables.readUInt32BE(at + 12);
    if (end > size) return false;
    names.add(tables.toString('latin1', at, at + 4));
  }
  return NEEDED.every((name) => names.has(name));
}
