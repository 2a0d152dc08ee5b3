import { randomBytes, randomUUID, scrypt } from 'node:crypto';
import { promisify } from 'node:util';
import { isRecord } from '../../../shared/book/values.ts';
import { LibraryError } from '../../libraryError.ts';
import { decrypt, encrypt } from './cipher.ts';
import { LIBRARY } from './labels.ts';
import { newRecoveryKey, parseRecoveryKey, recoveryKeyKey } from './recoveryKey.ts';

export interface ScryptCost {
  N: number;
  r: number;
  p: number;
}

/** What a new password costs to try: 128 MiB of memory and a good part of a second. */
const SCRYPT: ScryptCost = { N: 2 ** 17, r: 8, p: 1 };
/** More than any version ever asked for. A file that names more would take the memory of the whole computer. */
const MOST: ScryptCost = { N: 2 ** 20, r: 16, p: 4 };

/** A secret under another key, in base64: the nonce, and the ciphertext with its tag. */
interface Wrap {
  iv: string;
  ct: string;
}

/** The one file of the cloud library that is not sealed. It holds the key of all others, wrapped in two ways. */
export interface KeyFile {
  format: 'marrowleaf-sync';
  version: number;
  libraryId: string;
  created: string;
  kdf: ScryptCost & { name: 'scrypt'; salt: string };
  password: Wrap;
  recovery: Wrap & { salt: string };
}

const stretch = promisify<string, Uint8Array, number, object, Buffer>(scrypt);
const base64 = (bytes: Uint8Array) => Buffer.from(bytes).toString('base64');
const fromBase64 = (text: string) => Buffer.from(text, 'base64');

/** Makes a key from a password. The same letters give the same key, however the keyboard composes them. */
const deriveKey = (password: string, salt: Uint8Array, { N, r, p }: ScryptCost = SCRYPT): Promise<Buffer> =>
  stretch(password.normalize('NFKC'), salt, 32, { N, r, p, maxmem: 160 * N * r + 2 ** 20 });

function wrap(key: Uint8Array, bytes: Uint8Array, bound: string): Wrap {
  const { nonce, parts } = encrypt(key, bytes, bound);
  return { iv: base64(nonce), ct: base64(Buffer.concat(parts)) };
}

const unwrap = (key: Uint8Array, { iv, ct }: Wrap, bound: string): Buffer =>
  decrypt(key, fromBase64(iv), fromBase64(ct), bound);

/** A wrap taken from the key file of another library does not open. */
const boundTo = (libraryId: string, way: 'password' | 'recovery') => `${LIBRARY}:${libraryId}:${way}`;

const damaged = () =>
  new LibraryError('BAD_KEYS', 'The key file of your cloud library is damaged, so nothing can be unlocked with it.');

const isCost = ({ N, r, p }: ScryptCost) =>
  [N, r, p].every((value) => Number.isInteger(value) && value > 0) && N <= MOST.N && r <= MOST.r && p <= MOST.p;

/** Reads a key file as it lies in the cloud. */
export function parseKeyFile(text: string): KeyFile {
  let file: unknown;
  try {
    file = JSON.parse(text);
  } catch {
    throw damaged();
  }
  const isText = (record: unknown, ...keys: string[]) =>
    isRecord(record) && keys.every((key) => typeof record[key] === 'string');
  const isWhole =
    isRecord(file) &&
    isText(file, 'libraryId') &&
    isText(file.kdf, 'salt') &&
    isText(file.password, 'iv', 'ct') &&
    isText(file.recovery, 'salt', 'iv', 'ct');
  if (!isWhole) throw damaged();
  return file as unknown as KeyFile;
}

async function wrapWithPassword(libraryId: string, dataKey: Uint8Array, password: string, cost: ScryptCost) {
  const salt = randomBytes(16);
  const key = await deriveKey(password, salt, cost);
  const { N, r, p } = cost;
  return {
    kdf: { name: 'scrypt' as const, N, r, p, salt: base64(salt) },
    password: wrap(key, dataKey, boundTo(libraryId, 'password')),
  };
}

function wrapWithRecoveryKey(libraryId: string, dataKey: Uint8Array) {
  const { text, bytes } = newRecoveryKey();
  const salt = randomBytes(16);
  const wrapped = wrap(recoveryKeyKey(bytes, salt), dataKey, boundTo(libraryId, 'recovery'));
  return { recoveryKey: text, recovery: { salt: base64(salt), ...wrapped } };
}

/** Makes a new cloud library's key, and the file that holds it. The recovery key cannot be made again. */
export async function createKeyFile(
  password: string,
  { libraryId = randomUUID(), params = SCRYPT }: { libraryId?: string; params?: ScryptCost } = {},
): Promise<{ keyFile: KeyFile; dataKey: Buffer; recoveryKey: string }> {
  const dataKey = randomBytes(32);
  const { recoveryKey, recovery } = wrapWithRecoveryKey(libraryId, dataKey);
  const keyFile: KeyFile = {
    format: 'marrowleaf-sync',
    version: 1,
    libraryId,
    created: new Date().toISOString(),
    ...(await wrapWithPassword(libraryId, dataKey, password, params)),
    recovery,
  };
  return { keyFile, dataKey, recoveryKey };
}

/** Opens the library with its password, which was stretched as the file says. */
export async function openWithPassword({ kdf, password, libraryId }: KeyFile, typed: string): Promise<Buffer> {
  if (!isCost(kdf)) throw damaged();
  const key = await deriveKey(typed, fromBase64(kdf.salt), kdf);
  try {
    return unwrap(key, password, boundTo(libraryId, 'password'));
  } catch {
    throw new LibraryError('WRONG_PASSWORD', 'That password does not unlock your cloud library.');
  }
}

export function openWithRecoveryKey({ recovery, libraryId }: KeyFile, typed: string): Buffer {
  const bytes = parseRecoveryKey(typed);
  try {
    if (bytes)
      return unwrap(recoveryKeyKey(bytes, fromBase64(recovery.salt)), recovery, boundTo(libraryId, 'recovery'));
  } catch {}
  throw new LibraryError('WRONG_RECOVERY_KEY', 'That recovery key does not unlock your cloud library.');
}

/** The key file with a new password. The recovery key stays good. */
export const rewrapPassword = async (
  keyFile: KeyFile,
  dataKey: Uint8Array,
  password: string,
  params: ScryptCost = SCRYPT,
): Promise<KeyFile> => ({
  ...keyFile,
  ...(await wrapWithPassword(keyFile.libraryId, dataKey, password, params)),
});

/** The key file with a new recovery key. The password stays good. */
export function rewrapRecovery(keyFile: KeyFile, dataKey: Uint8Array): { keyFile: KeyFile; recoveryKey: string } {
  const { recoveryKey, recovery } = wrapWithRecoveryKey(keyFile.libraryId, dataKey);
  return { keyFile: { ...keyFile, recovery }, recoveryKey };
}
