import { isUtf8 } from 'node:buffer';
import { readWhole } from '../disk.ts';
import { type CodePage, codePage, type DecodeOptions } from './codePages.ts';
import { decode8, type Findings, isPlausible } from './eightBit.ts';
import { cutCharacterStart } from './utf8.ts';
import { utf16RunAround } from './utf16Run.ts';

export interface DecodedText {
  /** The text, without a byte-order mark at its start. */
  text: string;
  /**
   * "utf-8", "utf-8-bom", "utf-16le", "utf-16be" or a code page's name; "mixed" for several in one file; "binary" for
   * a file with a NUL byte that is no part of UTF-16 text.
   */
  encoding: string;
  /** Writing the text as UTF-8 would make the file standard. */
  convertible: boolean;
  /** The file ends in the middle of a character: it may still be being written. The text then ends with U+FFFD. */
  partial: boolean;
  /** Nothing was guessed. */
  sure: boolean;
}

const REPLACEMENT = '\uFFFD';

/**
 * Reads the bytes of a text file whatever program wrote them. One file can hold several encodings, even within a line:
 * each stretch is read in its own.
 */
export function decodeText(bytes: Uint8Array, options: DecodeOptions = {}): DecodedText {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const startsWith = (...mark: number[]) => mark.every((byte, at) => file[at] === byte);
  if (startsWith(0xff, 0xfe) && !startsWith(0xff, 0xfe, 0, 0)) return decodeUtf16(file.subarray(2), 'utf-16le');
  if (startsWith(0xfe, 0xff)) return decodeUtf16(file.subarray(2), 'utf-16be');

  const hasMark = startsWith(0xef, 0xbb, 0xbf);
  const encoding = hasMark ? 'utf-8-bom' : 'utf-8';
  const body = hasMark ? file.subarray(3) : file;
  const hasNul = body.includes(0);
  if (!hasNul && isUtf8(body)) {
    return { text: body.toString('utf8'), encoding, convertible: false, partial: false, sure: true };
  }
  if (!hasMark && looksUtf16be(file)) return decodeUtf16(file, 'utf-16be');

  const page = codePage(options.fallback ?? 'windows-1252');
  const cut = hasNul ? -1 : truncatedAt(body, page);
  if (cut > 0) {
    const text = body.toString('utf8', 0, cut) + REPLACEMENT;
    return { text, encoding, convertible: false, partial: true, sure: false };
  }
  return decodeSegments(body, page, options.eastAsian ?? false);
}

/** A file that is UTF-8 as the system writes it: nothing to convert, and nothing to keep before it is written over. */
export const isPlainUtf8 = ({ encoding, partial }: DecodedText): boolean =>
  (encoding === 'utf-8' || encoding === 'utf-8-bom') && !partial;

/**
 * Reads and decodes a whole file, if it has no more than `most` bytes. Fails with the file system's error; callers decide
 * what a missing file means.
 */
export async function readTextFile(
  file: string,
  options?: DecodeOptions,
  most?: number,
): Promise<DecodedText & { bytes: Buffer }> {
  const bytes = await readWhole(file, undefined, most);
  return { ...decodeText(bytes, options), bytes };
}

function decodeUtf16(bytes: Buffer, encoding: 'utf-16le' | 'utf-16be'): DecodedText {
  const partial = bytes.length % 2 === 1;
  const text = new TextDecoder(encoding).decode(bytes);
  return { text, encoding, convertible: !partial, partial, sure: !partial };
}

/** Whether a file without a mark is UTF-16BE: then most even bytes are NUL, and hardly an odd one. */
function looksUtf16be(file: Buffer): boolean {
  if (file[0] !== 0) return false;
  const nuls = [0, 0];
  for (let at = file.indexOf(0); at >= 0; at = file.indexOf(0, at + 1)) nuls[at % 2]!++;
  const half = file.length / 2;
  return nuls[0]! > 0.3 * half && nuls[1]! < 0.05 * half;
}

/**
 * Where UTF-8 text is cut off in its last character, or -1. After mere ASCII such bytes are more likely an accented
 * letter of the code page.
 */
function truncatedAt(body: Buffer, page: CodePage): number {
  const cut = cutCharacterStart(body);
  if (cut <= 0) return -1;
  const before = body.subarray(0, cut);
  if (!isUtf8(before)) return -1;
  const characters = before.toString('utf8').match(/[^\0-\x7F]/gu);
  return characters?.every((character) => isPlausible(character.codePointAt(0)!, page, false)) ? cut : -1;
}

/** Reads a file as stretches of 8-bit text and of UTF-16LE. */
function decodeSegments(body: Buffer, page: CodePage, eastAsian: boolean): DecodedText {
  const found: Findings = { kinds: new Set(), multi: false };
  const pieces: string[] = [];
  let binary = false;
  let partial = false;
  let guessed = false;
  let at = 0;
  while (at < body.length && !partial) {
    const nul = body.indexOf(0, at);
    if (nul < 0) {
      pieces.push(decode8(body.subarray(at), page, found));
      break;
    }
    const run = utf16RunAround(body, nul, at, eastAsian);
    guessed ||= run.guessed;
    if (run.start < at || run.end - run.start < 4) {
      binary = true;
      let end = nul + 1;
      while (body[end] === 0) end++; // a computer that lost its power can leave a whole file of them
      pieces.push(decode8(body.subarray(at, end), page, found));
      at = end;
      continue;
    }
    if (run.start > at) pieces.push(decode8(body.subarray(at, run.start), page, found));
    pieces.push(new TextDecoder('utf-16le').decode(body.subarray(run.start, run.end)));
    found.kinds.add('utf-16le');
    at = run.end;
    partial = at === body.length - 1;
  }
  if (partial) pieces.push(REPLACEMENT);

  const { kinds, multi } = found;
  const pageIsCertain = !kinds.has(page.name) || (!eastAsian && !multi && !kinds.has('utf-16le'));
  return {
    text: pieces.join(''),
    encoding: binary ? 'binary' : kinds.size > 1 ? 'mixed' : [...kinds][0]!,
    convertible: !binary && !partial,
    partial,
    sure: !binary && !partial && !guessed && pageIsCertain,
  };
}
