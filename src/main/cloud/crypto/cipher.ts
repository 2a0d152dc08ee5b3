import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

export const NONCE = 12;
export const TAG = 16;

/** AES-256-GCM under a fresh nonce. `bound` has to be the same again when it is opened. */
export function encrypt(key: Uint8Array, bytes: Uint8Array, bound: string): { nonce: Buffer; parts: [Buffer, Buffer] } {
  const nonce = randomBytes(NONCE);
  const cipher = createCipheriv('aes-256-gcm', key, nonce).setAAD(Buffer.from(bound));
  const text = Buffer.concat([cipher.update(bytes), cipher.final()]);
  return { nonce, parts: [text, cipher.getAuthTag()] };
}

/** Opens what `encrypt` made, its tag at the end. Fails when one byte of it, the key or `bound` is another. */
export function decrypt(key: Uint8Array, nonce: Uint8Array, sealed: Uint8Array, bound: string): Buffer {
  const end = sealed.length - TAG;
  const decipher = createDecipheriv('aes-256-gcm', key, nonce, { authTagLength: TAG }).setAAD(Buffer.from(bound));
  decipher.setAuthTag(sealed.subarray(end));
  return Buffer.concat([decipher.update(sealed.subarray(0, end)), decipher.final()]);
}
