import { createCipheriv, createDecipheriv, randomBytes, scrypt } from 'node:crypto';
import { promisify } from 'node:util';
import type { ApiKeyMap, Settings } from '../../shared/settings/types.ts';
import { DETECTOR_IDS, PROVIDER_IDS } from './record.ts';

const FORMAT = 'tallowmark-key-backup';
const COST = { N: 32_768, r: 8, p: 1 };
const MOST_PARALLEL = 4;
const MEMORY = 64 * 1024 * 1024;
const LENGTHS = { salt: 16, iv: 12, tag: 16 };

const derive = promisify<string, Buffer, number, object, Buffer>(scrypt);
const keyFor = (passphrase: string, salt: Buffer, cost: typeof COST) =>
  derive(passphrase, salt, 32, { ...cost, maxmem: MEMORY });

/** The API keys that are set, providers first. */
export function collectKeys({ providers, detectors }: Settings): ApiKeyMap {
  const keys: ApiKeyMap = {};
  for (const id of PROVIDER_IDS) {
    const { apiKey, model = '' } = providers[id] ?? {};
    if (apiKey) keys[`provider.${id}`] = { apiKey, model };
  }
  for (const id of DETECTOR_IDS) {
    const { apiKey, email = '', model = '' } = detectors[id] ?? {};
    if (apiKey) keys[`detector.${id}`] = { apiKey, email, model };
  }
  return keys;
}

/** The text of a key backup that opens on any computer with its passphrase. */
export async function encryptBackup(keys: ApiKeyMap, passphrase: string): Promise<string> {
  const salt = randomBytes(LENGTHS.salt);
  const iv = randomBytes(LENGTHS.iv);
  const cipher = createCipheriv('aes-256-gcm', await keyFor(passphrase, salt, COST), iv);
  const data = Buffer.concat([cipher.update(JSON.stringify(keys)), cipher.final()]);
  const sealed = { salt, iv, tag: cipher.getAuthTag(), data };
  const texts = Object.entries(sealed).map(([name, bytes]) => [name, bytes.toString('base64')]);
  return JSON.stringify({ format: FORMAT, version: 1, kdf: 'scrypt', ...COST, ...Object.fromEntries(texts) }, null, 2);
}

export async function decryptBackup(text: string, passphrase: string): Promise<ApiKeyMap> {
  const { cost, salt, iv, tag, data } = readBackup(text);
  const key = await keyFor(passphrase, salt, cost);
  try {
    const decipher = createDecipheriv('aes-256-gcm', key, iv).setAuthTag(tag);
    return JSON.parse(Buffer.concat([decipher.update(data), decipher.final()]).toString());
  } catch {
    throw damaged();
  }
}

const damaged = () => new Error('Wrong passphrase, or the backup file is damaged.');

/** Takes the file apart. What no backup of ours holds is refused, so that a file cannot ask for endless work. */
function readBackup(text: string) {
  const file = recordIn(text);
  if (file.format !== FORMAT) throw new Error('This is not a key backup file.');
  const bytes = (name: string) => Buffer.from(String(file[name] ?? ''), 'base64');
  const cost = { N: Number(file.N), r: Number(file.r), p: Number(file.p) };
  const parts = { salt: bytes('salt'), iv: bytes('iv'), tag: bytes('tag') };
  const isWhole =
    cost.N >= 2 &&
    cost.N <= COST.N &&
    cost.r === COST.r &&
    cost.p >= 1 &&
    cost.p <= MOST_PARALLEL &&
    Object.entries(LENGTHS).every(([name, length]) => parts[name as keyof typeof LENGTHS].length === length);
  if (!isWhole) throw damaged();
  return { cost, ...parts, data: bytes('data') };
}

function recordIn(text: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(text));
  } catch {
    return {};
  }
}
