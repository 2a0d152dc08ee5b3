import { randomUUID } from 'node:crypto';

/**
 * Files that the writer has picked for the page to read. They may be too large for the reply to a request, so the page
 * gets an address instead. It works once, and leads to no other file.
 */
const picked = new Map<string, string>();

/** The folder of these addresses; the page has no file below it. */
export const PICKED = 'picked';

export function pickedAddress(path: string): string {
  const name = randomUUID();
  picked.set(name, path);
  return `/${PICKED}/${name}`;
}

export function takePicked(name = ''): string | undefined {
  const path = picked.get(name);
  picked.delete(name);
  return path;
}
