import { hash } from 'node:crypto';

/** A short fingerprint in lower-case hexadecimal: tells contents apart, and is no protection. */
export const sha1 = (content: string | Uint8Array): string => hash('sha1', content);
