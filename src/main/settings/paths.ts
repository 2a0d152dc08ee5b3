import { basename, dirname, join, resolve } from 'node:path';
import { dataFolder, documentsFolder, downloadsFolder } from '../../shell/folders.ts';

/** The folder that an automated run lives in; empty in a run of the writer's. */
export const runFolder = (): string => process.env.TALLOWMARK_DOCUMENTS ?? '';

export const documentsDir = (): string => runFolder() || documentsFolder();
export const downloadsDir = (): string => runFolder() || downloadsFolder();

/** What belongs to this computer and user, and not to a bookshelf. */
export const userData = (): string => (runFolder() ? join(runFolder(), '.userdata') : dataFolder('Marrowleaf'));

export const defaultBookshelf = (): string => join(documentsDir(), 'Tallowmark');

/** A bookshelf's settings folder: beside it, or inside it at the root of a drive. */
export function configDirFor(shelf: string): string {
  const folder = resolve(shelf || defaultBookshelf());
  const parent = dirname(folder);
  return parent === folder ? join(folder, '_Marrowleaf.config') : join(parent, `${basename(folder)}.config`);
}

export const settingsPath = (shelf: string): string => join(configDirFor(shelf), 'settings.xml');
/** What runs through the writer's own AI key have read and written so far. */
export const characterRunsDir = (shelf: string): string => join(configDirFor(shelf), 'character-runs');
/** PDFs that an AI service reads, or has read in part. */
export const pdfConversionsDir = (shelf: string): string => join(configDirFor(shelf), 'pdf-conversions');
export const fontsDir = (shelf: string): string => join(configDirFor(shelf), 'fonts');
export const computerFile = (): string => join(userData(), 'computer.json');

/** The same for every way to write a folder's path; letter case does not count. */
export const pathKey = (path: string): string => resolve(path).toLowerCase();

export const samePath = (a: string, b: string): boolean => pathKey(a) === pathKey(b);
