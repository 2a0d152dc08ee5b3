import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { isUnfinished, parseBundle, type ReplyFile } from '../../../shared/characters/reply/index.ts';
import { readWhole } from '../../disk.ts';
import { codeOf, LibraryError } from '../../libraryError.ts';
import { decodeText } from '../../textFile/index.ts';

const MB = 1024 * 1024;
/** The largest file and the longest text that are read, and the most that a zip may unpack to. */
const MAX_REPLY = 30 * MB;
const MAX_ZIP_FILES = 3000;
const MAX_ZIP_ENTRY = 2 * MB;

/** What an AI gave back: a file, a pasted text, or what a run has made. */
export type AiImportSource = { file?: string; text?: string } | { files: ReplyFile[]; from: string };

export interface Reply {
  files: ReplyFile[];
  /** Where it came from, as the writer is told. */
  from: string;
  /** The AI had more to say. */
  isUnfinished?: boolean;
}

const PASTED = 'the reply';

export const isZip = (bytes: Uint8Array): boolean => bytes[0] === 0x50 && bytes[1] === 0x4b;

export async function readReply(source: AiImportSource): Promise<Reply> {
  if ('files' in source) return { files: source.files, from: source.from || PASTED };
  if (source.file) return { ...(await readReplyFile(source.file)), from: basename(source.file) };
  const text = String(source.text ?? '');
  if (text.length > MAX_REPLY) throw new LibraryError('TOO_LARGE', 'This text is too long to be a set of characters.');
  return { ...readText(text), from: PASTED };
}

const readText = (text: string) => ({ files: parseBundle(text), isUnfinished: isUnfinished(text) });

async function readReplyFile(file: string): Promise<Omit<Reply, 'from'>> {
  if ((await stat(file)).size > MAX_REPLY)
    throw new LibraryError('TOO_LARGE', 'This file is too large to be a set of characters.');
  const bytes = await readWhole(file);
  return isZip(bytes) ? { files: await readZip(bytes) } : readText(decodeText(bytes).text);
}

const isText = (path: string): boolean =>
  /\.(?:md|markdown|txt)$/i.test(path) && !path.split('/').some((part) => part.startsWith('.') || part === '__MACOSX');

/** The texts in a zip. What it says of their sizes is not believed. */
async function readZip(bytes: Buffer): Promise<ReplyFile[]> {
  const tooLarge = () =>
    new LibraryError('TOO_LARGE', 'This zip holds far more than a set of characters would, so it was not read.');
  const { openArchive } = await import('../../import/readers/archive.ts'); // most starts of the program need none
  const zip = await openArchive(bytes, { file: MAX_ZIP_ENTRY, all: MAX_REPLY }).catch(() => {
    throw new LibraryError('BAD_ZIP', 'This zip file could not be opened.');
  });
  const paths = zip.names.filter(isText);
  if (paths.length > MAX_ZIP_FILES) throw tooLarge();
  const files: ReplyFile[] = [];
  for (const path of paths) {
    const data = await zip.read(path).catch((error) => {
      if (codeOf(error) === 'TOO_LARGE') throw tooLarge();
      throw new LibraryError('BAD_ZIP', 'This zip file is damaged, so it was not read.');
    });
    if (data) files.push({ path, text: decodeText(data).text });
  }
  return files;
}
