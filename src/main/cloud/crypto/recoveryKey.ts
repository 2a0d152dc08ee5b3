import { randomBytes } from 'node:crypto';
import { keyFor } from './labels.ts';

/** Digits and letters without those that are mistaken for others. */
const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const BYTES = 20;
const LETTERS = 32;

/** A new recovery key, and the text in which the writer keeps it: eight groups of four letters. */
export function newRecoveryKey(): { text: string; bytes: Buffer } {
  const bytes = randomBytes(BYTES);
  const bits = [...bytes].map((byte) => byte.toString(2).padStart(8, '0')).join('');
  const letters = bits.match(/.{5}/g)!.map((five) => ALPHABET[Number.parseInt(five, 2)]);
  return { text: letters.join('').match(/.{4}/g)!.join('-'), bytes };
}

/** Reads a recovery key as people copy one; null when it cannot be one. */
export function parseRecoveryKey(typed: string): Buffer | null {
  const letters = typed.toUpperCase().replaceAll(/[\s-]/g, '').replaceAll('O', '0').replaceAll(/[IL]/g, '1');
  const values = [...letters].map((letter) => ALPHABET.indexOf(letter));
  if (values.length !== LETTERS || values.includes(-1)) return null;
  const bits = values.map((value) => value.toString(2).padStart(5, '0')).join('');
  return Buffer.from(bits.match(/.{8}/g)!.map((byte) => Number.parseInt(byte, 2)));
}

/** The key that a recovery key opens the library with. It is random throughout, so that it needs no slow stretch. */
export const recoveryKeyKey = (bytes: Uint8Array, salt: Uint8Array): Buffer => keyFor('recovery', bytes, salt);
