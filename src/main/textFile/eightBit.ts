import { isUtf8 } from 'node:buffer';
import type { CodePage } from './codePages.ts';
import { utf8Length } from './utf8.ts';

/** What the pieces of a file turned out to be. */
export interface Findings {
  /** "utf-8", "utf-16le" and code page names. */
  kinds: Set<string>;
  /** A UTF-8 character beyond ASCII was read. */
  multi: boolean;
}

/**
 * Whether a UTF-8 character is likely to be meant in a text that is mostly in a code page, where two of its characters
 * can form a valid UTF-8 sequence by accident.
 */
export function isPlausible(point: number, page: CodePage, strict: boolean): boolean {
  const within = (from: number, to: number) => point >= from && point <= to;
  return (
    page.repertoire.has(point) ||
    within(0x0100, 0x024f) || // Latin Extended
    within(0x2000, 0x206f) || // general punctuation
    point === 0x20ac || // €
    point === 0x2122 || // ™
    (!strict && within(0x2070, 0x2bff)) || // symbols, arrows, dingbats
    within(0xfe00, 0xfe0f) || // variation selectors
    within(0x1f000, 0x1faff) || // emoji
    (page.name === 'windows-1258' && within(0x1e00, 0x1eff)) || // Vietnamese
    (page.name === 'windows-1253' && within(0x1f00, 0x1fff)) // polytonic Greek
  );
}

/** Decodes 8-bit text: UTF-8, a code page, or lines of both. */
export function decode8(bytes: Buffer, page: CodePage, found: Findings): string {
  if (isUtf8(bytes)) {
    found.kinds.add('utf-8');
    const text = bytes.toString('utf8');
    found.multi ||= text.length < bytes.length;
    return text;
  }
  const lines = countLines(bytes);
  const characters = lines.reduce((sum, line) => sum + line.characters, 0);
  const strays = lines.reduce((sum, line) => sum + line.strays, 0);
  const mostlyLegacy = characters <= strays;
  let text = '';
  let start = 0;
  for (const line of lines) {
    text += decodeLine(bytes.subarray(start, line.end), page, modeOf(line, mostlyLegacy), found);
    start = line.end;
  }
  return text;
}

interface Line {
  /** UTF-8 characters beyond ASCII. */
  characters: number;
  /** Bytes beyond ASCII that belong to none. */
  strays: number;
  end: number;
}

function countLines(bytes: Buffer): Line[] {
  const lines: Line[] = [];
  for (let at = 0; at < bytes.length; ) {
    const line: Line = { characters: 0, strays: 0, end: bytes.indexOf(0x0a, at) + 1 || bytes.length };
    while (at < line.end) {
      const length = bytes[at]! < 0x80 ? 1 : utf8Length(bytes, at, line.end);
      if (length > 1) line.characters++;
      else if (length === 0) line.strays++;
      at += length || 1;
    }
    lines.push(line);
  }
  return lines;
}

/** Which of a line's UTF-8 sequences are read as such. */
type Mode = 'all' | 'loose' | 'strict';

function modeOf({ characters, strays }: Line, mostlyLegacy: boolean): Mode {
  if (strays) return characters <= strays || mostlyLegacy ? 'strict' : 'all';
  return mostlyLegacy ? 'loose' : 'all';
}

function decodeLine(line: Buffer, page: CodePage, mode: Mode, found: Findings): string {
  let text = '';
  let copied = 0;
  for (let at = 0; at < line.length; ) {
    const byte = line[at]!;
    if (byte < 0x80) {
      at++;
      continue;
    }
    text += line.toString('latin1', copied, at);
    const length = utf8Length(line, at, line.length);
    const character = length ? line.toString('utf8', at, at + length) : '';
    if (character && isMeant(character, line.subarray(at, at + length), page, mode)) {
      text += character;
      at += length;
      found.multi = true;
      found.kinds.add('utf-8');
    } else {
      text += page.chars[byte];
      at++;
      found.kinds.add(page.name);
    }
    copied = at;
  }
  return text + line.toString('latin1', copied);
}

function isMeant(character: string, sequence: Uint8Array, page: CodePage, mode: Mode): boolean {
  if (mode === 'all') return true;
  if (!isPlausible(character.codePointAt(0)!, page, mode === 'strict')) return false;
  const [first = 0, second = 0] = sequence;
  const isLetterAndSign = sequence.length === 2 && page.letter[first] && page.printable[second];
  return mode === 'loose' || !isLetterAndSign;
}
