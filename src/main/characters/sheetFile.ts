import { stat } from 'node:fs/promises';
import { readSheet, type SheetOptions, type SheetReading } from '../../shared/characters/sheet/index.ts';
import { readWhole } from '../disk.ts';
import { LibraryError } from '../libraryError.ts';
import { decodeText } from '../textFile/index.ts';

const MAX_SHEET = 30 * 1024 * 1024;
/** Each heading can be a person. A diary or a log has more of them than any cast, and would hold the program up. */
const MAX_HEADINGS = 5000;

const WORD_FILE = /\.do[ct][xm]?$/i;
/** Of other word processors, and of tables: read as text, their codes would be notes. */
const OTHER_DOCUMENT = /\.(?:od[st]|rtf|pages|pdf|xls[xmb]?|numbers)$/i;

export async function readSheetFile(file: string): Promise<Buffer> {
  const isWord = WORD_FILE.test(file);
  if (isWord || OTHER_DOCUMENT.test(file))
    throw new LibraryError(
      'NOT_TEXT',
      `This is ${isWord ? 'a Word document' : 'not a text file'}. Save it as text or Markdown, with a heading such as “## Mats Ek” for each person, and import that.`,
    );
  if ((await stat(file)).size > MAX_SHEET)
    throw new LibraryError('TOO_LARGE', 'This file is too large to be a character sheet.');
  return readWhole(file);
}

const countHeadings = (text: string) => text.match(/^##?[ \t]/gm)?.length ?? 0;

/** What a character sheet holds. */
export async function readSheetIn(file: string, options: SheetOptions): Promise<SheetReading> {
  const { text } = decodeText(await readSheetFile(file));
  if (countHeadings(text) > MAX_HEADINGS)
    throw new LibraryError('TOO_LARGE', 'This file has far more headings than a cast has people, so it was not read.');
  return readSheet(text, options);
}
