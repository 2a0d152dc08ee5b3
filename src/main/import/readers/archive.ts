import { inflateRawSync } from 'node:zlib';
import yauzl from 'yauzl';
import { codeOf, LibraryError } from '../../libraryError.ts';

/** The files packed into a document. Names that differ in case alone are taken for one. */
export interface Archive {
  names: readonly string[];
  has(name: string): boolean;
  /** The bytes of a file; null when there is none of that name. */
  read(name: string): Promise<Buffer | null>;
}

const MB = 1024 * 1024;
const LIMITS = {
  /** More than any manuscript has in one file of its package. */
  file: 100 * MB,
  /** Of all files that are read from one package. */
  all: 1024 * MB,
};

export const tooLarge = (): Error =>
  new LibraryError(
    'TOO_LARGE',
    'This document is too large to import: unpacked, it would take more memory than any manuscript needs.',
  );
const damaged = (details: unknown) =>
  new LibraryError(
    'DAMAGED',
    'This document is damaged and cannot be read. Open it in the program it comes from, save it again, and import that file.',
    { cause: details },
  );

/** Opens a ZIP package. No size that it names is believed: what it really unpacks to is held to the limits. */
export async function openArchive(bytes: Buffer, limits = LIMITS): Promise<Archive> {
  const entries = new Map<string, yauzl.Entry>();
  const zip = await yauzl
    .fromBufferPromise(bytes, { decodeStrings: false, validateEntrySizes: false })
    .catch((error) => Promise.reject(damaged(error)));
  try {
    for await (const entry of zip.eachEntry()) entries.set(nameOf(entry), entry);
  } catch (error) {
    throw damaged(error);
  }
  const byLowerCase = new Map([...entries].map(([name, entry]) => [name.toLowerCase(), entry]));
  const find = (name: string) => entries.get(name) ?? byLowerCase.get(name.toLowerCase());
  let room = limits.all;
  return {
    names: [...entries.keys()],
    has: (name) => find(name) !== undefined,
    async read(name) {
      const entry = find(name);
      if (!entry) return null;
      const data = await unpack(zip, bytes, entry, Math.min(room, limits.file));
      room -= data.length;
      return data;
    },
  };
}

const nameOf = (entry: yauzl.Entry): string =>
  yauzl
    .getFileNameLowLevel(entry.generalPurposeBitFlag, entry.fileNameRaw, entry.extraFields, false)
    .replaceAll('\\', '/');

async function unpack(zip: yauzl.ZipFile, bytes: Buffer, entry: yauzl.Entry, limit: number): Promise<Buffer> {
  if (!entry.canDecodeFileData()) throw new Error('This document is encrypted or compressed in an unknown way.');
  try {
    const { fileDataStart } = await zip.readLocalFileHeaderPromise(entry, { minimal: true });
    const packed = bytes.subarray(fileDataStart, fileDataStart + entry.compressedSize);
    if (entry.compressionMethod !== 0) return inflateRawSync(packed, { maxOutputLength: limit });
    if (packed.length <= limit) return packed;
  } catch (error) {
    if (codeOf(error) !== 'ERR_BUFFER_TOO_LARGE') throw damaged(error);
  }
  throw tooLarge();
}
