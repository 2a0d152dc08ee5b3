import { mkdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

const windows = process.platform === 'win32' ? await import('./windowsFolders.ts') : undefined;

/** The user's own documents folder, wherever they moved it. */
export const documentsFolder = (): string => windows?.documents() || fromUserDirs('DOCUMENTS') || ownDocuments();

/** Where the user's browser puts what it saves. */
export const downloadsFolder = (): string => fromUserDirs('DOWNLOAD') || join(homedir(), 'Downloads');

/** Where a program keeps its data for this user. */
export const dataFolder = (program: string): string =>
  windows
    ? join(process.env.APPDATA || join(homedir(), 'AppData/Roaming'), program)
    : join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), program.toLowerCase());

/** An account that no desktop has set up yet may lack the folder. */
function ownDocuments(): string {
  const folder = join(homedir(), 'Documents');
  mkdirSync(folder, { recursive: true });
  return folder;
}

/** Linux desktops name the folder in the language of the user and note it here. */
function fromUserDirs(name: 'DOCUMENTS' | 'DOWNLOAD'): string {
  const file = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs');
  try {
    const found = new RegExp(`^XDG_${name}_DIR="(.+)"$`, 'm').exec(readFileSync(file, 'utf8'))?.[1] ?? '';
    return found.replace('$HOME', homedir());
  } catch {
    return ''; // no desktop has written it
  }
}
