import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join, relative, sep } from 'node:path';
import type { TestContext } from 'node:test';
import { isMissing } from '../../../src/main/disk.ts';
import type { BookshelfOptions } from '../../../src/main/library/bookshelf.ts';
import { Library } from '../../../src/main/library/index.ts';

/** Contents by path; an object is stored as JSON. */
export type Files = Record<string, string | Uint8Array | object>;

/** A library over a real folder of its own, with a recycle bin beside it; both are gone after the test. */
export async function bookshelf(t: TestContext, files: Files = {}, options: Partial<BookshelfOptions> = {}) {
  const base = await mkdtemp(join(tmpdir(), 'marrowleaf-shelf-'));
  t.after(() => rm(base, { recursive: true, force: true, maxRetries: 5 })); // a copy may still be under way
  const root = join(base, 'Books');
  const bin = join(base, 'bin');
  await mkdir(root);
  await mkdir(bin);
  await putFiles(root, files);
  const library = new Library({
    getRoot: () => root,
    moveToTrash: (path) => rename(path, join(bin, basename(path))),
    ...options,
  });
  return {
    library,
    root,
    bin,
    at: (path: string) => join(root, path),
    put: (more: Files) => putFiles(root, more),
    read: (path: string) => readFile(join(root, path), 'utf8'),
    json: async (path: string) => JSON.parse(await readFile(join(root, path), 'utf8')),
  };
}

/** The copy of a data file that is made behind each save of it, be it still under way. */
const isDataCopy = (name: string) => /--(?:saved|former)(?:-\d+)?\.json/.test(name);

/** The names of the copies that a folder's `.versions/` holds, oldest first, but for those of data as it was saved last. */
export async function copiesIn(folder: string): Promise<string[]> {
  const names = await readdir(join(folder, '.versions')).catch(() => []);
  return names.filter((name) => !name.startsWith('.gitignore') && !isDataCopy(name)).sort();
}

export async function putFiles(root: string, files: Files): Promise<void> {
  for (const [path, content] of Object.entries(files)) {
    const file = join(root, path);
    await mkdir(dirname(file), { recursive: true });
    const isRaw = typeof content === 'string' || content instanceof Uint8Array;
    await writeFile(file, isRaw ? content : JSON.stringify(content));
  }
}

/**
 * Every file below a folder with its content, as text that shows each byte. The writing statistics are left out, which a
 * mere look at the bookshelf writes, what keeps git from the copies, and copies of data as it was saved last. When a file
 * goes meanwhile, as temporary ones do, all is looked at again.
 */
export async function snapshot(folder: string): Promise<Record<string, string>> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries
    .filter((entry) => entry.isFile())
    .filter(({ name }) => !/^\.(?:stats\.json|gitignore)/.test(name) && !isDataCopy(name))
    .map((entry) => join(entry.parentPath, entry.name));
  const contents = files
    .sort()
    .map(async (file) => [relative(folder, file).replaceAll(sep, '/'), await readFile(file, 'latin1')]);
  try {
    return Object.fromEntries(await Promise.all(contents));
  } catch (error) {
    if (!isMissing(error)) throw error;
    return snapshot(folder);
  }
}
