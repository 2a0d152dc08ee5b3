import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';
import { tooLarge } from './archive.ts';

/** As many characters as fifty novels have. They go on to the window by way of the process that saves the writer's books. */
const MOST_CHARACTERS = 50 * 1024 * 1024;

/** The length of a manuscript with these paragraphs. One that has too much text fails. */
export function checkedLength(paras: readonly ImportParagraph[], before = 0): number {
  const length = paras.reduce((sum, { text }) => sum + text.length, before);
  if (length > MOST_CHARACTERS) throw tooLarge();
  return length;
}
