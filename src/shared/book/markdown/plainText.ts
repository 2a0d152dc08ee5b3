import type { Block, Run } from '../types.ts';
import { mdToBlocks } from './blocks.ts';
import { countWords } from './countWords.ts';

/** The text of runs, a line break as a line feed; notes and citations have none. */
export const runsText = (runs: readonly Run[]): string =>
  runs.map((run) => (run.br ? '\n' : (run.text ?? ''))).join('');

/** Chapter text without its Markdown, notes and citations. */
export const mdToPlainText = (source: string | null | undefined): string =>
  mdToBlocks(source)
    .flatMap((block) => blockText(block) ?? [])
    .join('\n\n');

function blockText(block: Block): string | undefined {
  if (block.type === 'hr') return '* * *';
  return block.type === 'p' || block.type === 'h' ? runsText(block.runs) : undefined;
}

/** The length in UTF-16 code units, line feeds not counted. */
export const countChars = (text: string): number => text.replaceAll('\n', '').length;

/** The word count of a chapter file. */
export const mdWordCount = (source: string | null | undefined): number => countWords(mdToPlainText(source));
