import { rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isThere } from '../../disk.ts';
import { extendedName } from '../../fittingName.ts';
import { ChangedMeanwhile, putInPlace } from '../../library/putInPlace.ts';
import { LibraryError } from '../../libraryError.ts';
import { temporaryFor, writeSuccessor } from '../../textFile/index.ts';

/** The name of a PDF's text, with a number from the second one on. */
export const convertedName = (pdf: string, n = 1): string =>
  extendedName(basename(pdf).replace(/\.pdf$/i, ''), ` (converted by AI${n > 1 ? ` ${n}` : ''}).md`);

/**
 * Puts the text of a PDF beside it, or where that cannot be, into the other folder. It gets a name of its own, and is
 * there as a whole or not at all. Gives its path.
 */
export async function writeOutput(pdf: string, text: string, otherFolder: string): Promise<string> {
  for (const folder of [dirname(pdf), otherFolder]) {
    const output = await addText(folder, text, pdf).catch(() => undefined);
    if (output) return output;
  }
  throw new LibraryError('ERROR', 'The converted text could not be saved.');
}

async function addText(folder: string, text: string, pdf: string): Promise<string> {
  const content = Buffer.from(text);
  const temporary = temporaryFor(join(folder, convertedName(pdf)));
  try {
    await writeSuccessor(temporary, temporary, content);
    for (let n = 1; ; n++) {
      const file = join(folder, convertedName(pdf, n));
      if (await isThere(file)) continue;
      try {
        await putInPlace(temporary, file, content, null);
        return file;
      } catch (error) {
        if (!(error instanceof ChangedMeanwhile)) throw error;
      }
    }
  } finally {
    await rm(temporary, { force: true }).catch(() => {});
  }
}
