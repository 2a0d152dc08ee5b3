import { createHmac } from 'node:crypto';
import { gunzipSync, gzipSync } from 'node:zlib';
import { LibraryError } from '../../libraryError.ts';
import { decrypt, encrypt, NONCE, TAG } from './cipher.ts';
import { keyFor } from './labels.ts';

/** What the library's data key is used for. */
export interface FileKeys {
  /** Encrypts files. */
  seal: Uint8Array;
  /** Names them. */
  name: Uint8Array;
}

export const fileKeys = (dataKey: Uint8Array): FileKeys => ({
  seal: keyFor('files', dataKey),
  name: keyFor('names', dataKey),
});

/** The name of a file in the cloud: always the same for the same thing, and no hint of what it is. */
export const cloudName = ({ name }: FileKeys, kind: string, id: string): string =>
  `${kind}_${createHmac('sha256', name).update(`${kind}:${id}`).digest('hex').slice(0, 40)}`;

// A sealed file: "MLS1", a byte of flags, the nonce, the ciphertext, its tag.
const MAGIC = Buffer.from('MLS1');
const COMPRESSED = 1;
const NONCE_AT = MAGIC.length + 1;
const BODY_AT = NONCE_AT + NONCE;

/** Encrypts a file for the place that its name gives it. */
export const seal = (...file: Parameters<typeof sealInParts>): Buffer => Buffer.concat(sealInParts(...file));

/** The same, in parts that are still to be joined. */
export function sealInParts(
  keys: FileKeys,
  plain: Uint8Array,
  cloudName: string,
  { compress = true }: { compress?: boolean } = {},
): Buffer[] {
  const { nonce, parts } = encrypt(keys.seal, compress ? gzipSync(plain) : plain, cloudName);
  return [MAGIC, Buffer.of(compress ? COMPRESSED : 0), nonce, ...parts];
}

/** Opens a sealed file. One that was changed, or lies under another file's name, fails. */
export function unseal(keys: FileKeys, sealed: Uint8Array, cloudName: string): Buffer {
  if (sealed.length < BODY_AT + TAG || !MAGIC.equals(sealed.subarray(0, MAGIC.length)))
    throw new LibraryError('BAD_FILE', 'Not a Marrowleaf sync file.');
  const body = decrypt(keys.seal, sealed.subarray(NONCE_AT, BODY_AT), sealed.subarray(BODY_AT), cloudName);
  return sealed[MAGIC.length]! & COMPRESSED ? gunzipSync(body) : body;
}
