import { sha1 } from './sha1.ts';

/** Bytes that a name may have on Linux and Macs. */
const LONGEST = 255;
/** Bytes of a shortened name: the longest ending that the program puts behind one fits, too. */
const SHORT = 180;

/** The beginning of a text that takes no more than so many bytes. */
export function beginningOf(text: string, bytes: number): string {
  let cut = text;
  while (Buffer.byteLength(cut) > bytes) cut = cut.slice(0, -1);
  return cut.replace(/\p{Surrogate}/gu, '');
}

/** What stands for a name where there is no room for it: its beginning, and a fingerprint that tells it from others. */
export const shortName = (name: string): string =>
  Buffer.byteLength(name) <= SHORT ? name : `${beginningOf(name, SHORT - 9)}~${sha1(name).slice(0, 8)}`;

/** A name with something added. One that would be too long for the disk is shortened first. */
export const extendedName = (name: string, ending: string): string =>
  (Buffer.byteLength(name + ending) <= LONGEST ? name : shortName(name)) + ending;

/** A file's name without its type, and that type with its dot. */
export function splitName(file: string): [name: string, type: string] {
  const type = /\.\w{1,9}$/.exec(file)?.[0] ?? '';
  return [file.slice(0, file.length - type.length), type];
}
