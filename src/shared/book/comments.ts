import { runsText } from './markdown/plainText.ts';
import type { Block, BookNotes, CommentColor, StickyNote } from './types.ts';
import { oneLine, shorten, textOf } from './values.ts';

/** The first one is that of a new comment, and of one whose colour is unknown. */
export const COMMENT_COLORS: readonly CommentColor[] = ['yellow', 'blue', 'green', 'pink'];

/** The writer's comments as exports print them: which ones, beside which paragraph, and in one line. */

/** The open comments of a book that say something; chapters without one are left out. */
export const openNotes = (all: BookNotes | null | undefined): BookNotes =>
  Object.fromEntries(
    Object.entries(all ?? {})
      .map(([id, notes]): [string, StickyNote[]] => [
        id,
        (Array.isArray(notes) ? notes : []).filter((note) => note && !note.resolved && textOf(note.text).trim()),
      ])
      .filter(([, notes]) => notes.length > 0),
  );

/** How much of a passage is looked for in a chapter, and shown of it in one line. */
const QUOTE_MAX = 60;

/**
 * Puts a chapter's comments on its blocks, each on the first one that holds the passage's beginning, else on the last
 * one with text. It fills the `notes` of the blocks given and returns them.
 */
export function attachNotes(blocks: Block[], notes: readonly StickyNote[] | null | undefined): Block[] {
  if (!notes?.length) return blocks;
  const withText = blocks
    .map((block) => ({ block, text: oneLine(runsText(block.runs)) }))
    .filter(({ text }) => text !== '');
  for (const note of notes) {
    const head = oneLine(textOf(note.quote).split('\n')[0]).slice(0, QUOTE_MAX);
    const found = head ? withText.find(({ text }) => text.includes(head)) : undefined;
    const { block } = found ?? withText.at(-1) ?? {};
    if (block) block.notes = [...(block.notes ?? []), note];
  }
  return blocks;
}

/** A comment as one line of plain text. */
export function noteLine(note: Pick<StickyNote, 'quote' | 'text'>): string {
  const quote = oneLine(note.quote);
  const text = oneLine(note.text);
  if (!quote) return text;
  return `on “${shorten(quote, QUOTE_MAX, QUOTE_MAX - 2)}”: ${text}`;
}
