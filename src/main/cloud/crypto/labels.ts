import { hkdfSync } from 'node:crypto';

/** Binds each key and each wrap to its purpose. Another value would open none of the files that are in the cloud. */
export const LIBRARY = 'marrowleaf-sync';

/** Makes a key for one purpose from a secret that is random enough (RFC 5869, SHA-256). */
export const keyFor = (purpose: string, secret: Uint8Array, salt: Uint8Array = new Uint8Array()): Buffer =>
  Buffer.from(hkdfSync('sha256', secret, salt, `${LIBRARY} ${purpose}`, 32));
