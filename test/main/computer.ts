import { mkdtempSync, rmSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import type { Protection } from '../../src/shell/secrets.ts';

// A test that has no computer of its own touches none of the folders of who runs it.
process.env.TALLOWMARK_DOCUMENTS ??= '/nowhere';

/** A stand-in for the system's protection, which opens only what its own account has sealed. */
export const protectionOf = (account: string): Protection => ({
  protect: (text) => Buffer.from(`${account}\0${[...text].reverse().join('')}`),
  open(sealed) {
    const [owner, text = ''] = sealed.toString().split('\0');
    if (owner !== account) throw new Error('This secret belongs to another account.');
    return [...text].reverse().join('');
  },
});

const folders: string[] = [];
process.once('exit', () => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true });
});

/** Has a folder removed at the very end: what nobody waits for may still be written there after its test. */
export const removeAtEnd = (folder: string): unknown => folders.push(folder);

/** A computer of its own for one test: documents folder and user data lie in a new folder. */
export function newComputer(t: TestContext): string {
  const folder = mkdtempSync(join(tmpdir(), 'marrowleaf-settings-'));
  removeAtEnd(folder);
  const before = process.env.TALLOWMARK_DOCUMENTS;
  process.env.TALLOWMARK_DOCUMENTS = folder;
  t.after(() => {
    if (before === undefined) delete process.env.TALLOWMARK_DOCUMENTS;
    else process.env.TALLOWMARK_DOCUMENTS = before;
  });
  return folder;
}

export const readJson = async (file: string) => JSON.parse(await readFile(file, 'utf8'));

/** The names in a folder, sorted; times in names are masked. */
export const namesIn = async (folder: string): Promise<string[]> =>
  (await readdir(folder)).map((name) => name.replace(/\d{13}/, '<ms>')).sort();
