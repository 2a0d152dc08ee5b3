import { lstat, mkdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, parse, relative, resolve } from 'node:path';

// The recycle bin of Linux desktops, by the Trash specification of freedesktop.org: a file moves to `files/` of a trash
// folder on its own volume, and `info/` keeps where it came from.

/** Moves a file or folder to the trash of its volume, from where any file manager can put it back. */
export async function trash(path: string): Promise<void> {
  const file = resolve(path);
  const { dev } = await lstat(file);
  const home = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'Trash');
  await mkdir(home, { recursive: true, mode: 0o700 });
  if ((await stat(home)).dev === dev) {
    try {
      return await moveInto(home, file, file);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error; // one volume, mounted twice
    }
  }
  const top = await topFolder(file, dev);
  await moveInto(await volumeTrash(top), file, relative(top, file));
}

/** The outermost folder of the volume that holds a file. */
async function topFolder(file: string, dev: number): Promise<string> {
  let top = dirname(file);
  while (top !== parse(top).root && (await stat(dirname(top))).dev === dev) top = dirname(top);
  return top;
}

async function volumeTrash(top: string): Promise<string> {
  const user = process.getuid?.() ?? 0;
  const shared = await lstat(join(top, '.Trash')).catch(() => undefined);
  const isSticky = shared?.isDirectory() && (shared.mode & 0o1000) !== 0;
  const folder = isSticky ? join(top, '.Trash', String(user)) : join(top, `.Trash-${user}`);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return folder;
}

async function moveInto(trashFolder: string, file: string, origin: string): Promise<void> {
  for (const part of ['files', 'info']) await mkdir(join(trashFolder, part), { recursive: true, mode: 0o700 });
  const { name, info } = await reserveName(trashFolder, basename(file), origin);
  try {
    await rename(file, join(trashFolder, 'files', name));
  } catch (error) {
    await rm(info, { force: true });
    throw error;
  }
}

/** The record of the origin is written first: its name is what keeps two deletions apart. */
async function reserveName(trashFolder: string, wanted: string, origin: string) {
  const now = new Date();
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 19);
  const path = origin.split('/').map(encodeURIComponent).join('/');
  const record = `[Trash Info]\nPath=${path}\nDeletionDate=${local}\n`;
  const { name: stem, ext } = parse(wanted);
  for (let count = 1; ; count++) {
    const name = count === 1 ? wanted : `${stem}.${count}${ext}`;
    const info = join(trashFolder, 'info', `${name}.trashinfo`);
    try {
      await writeFile(info, record, { flag: 'wx', mode: 0o600 });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue;
      throw error;
    }
    // A file that some program left without its record must not be replaced.
    const isFree = await lstat(join(trashFolder, 'files', name)).then(
      () => false,
      (error) => error.code === 'ENOENT',
    );
    if (isFree) return { name, info };
    await rm(info);
  }
}
