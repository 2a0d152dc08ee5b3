import { isFilled } from './values.ts';
/** The SHA-1 digest of a text's UTF-8 bytes, in lower-case hexadecimal. */
export type Digest = (text: string) => string;

const ID_LENGTH = 10;

/** A new random id for a book, a chapter or a part: 10 lower-case hexadecimal characters. */
export const newId = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(ID_LENGTH / 2)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  );

/** Whether a stored value can serve as an id: any text that is not blank. */
export const isId = isFilled;

/** An id made of what a text says, the same every time. */
export const derivedId = (text: string, sha1: Digest): string => sha1(text).slice(0, ID_LENGTH);

/** An id as part of a file name: itself when it is harmless there, else a digest of it. */
export const idForFileName = (id: string, sha1: Digest): string =>
  /^[A-Za-z0-9_-]{1,64}$/.test(id) ? id : derivedId(id, sha1);
