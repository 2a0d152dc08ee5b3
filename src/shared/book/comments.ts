import { runsText } from './markdown/plainText.ts';
import type { Block, BookNotes, CommentColor, StickyNote } from './types.ts';
import { commonPrefixLength, commonSuffixLength, oneLine, shorten, textOf } from './values.ts';

/** The writer's comments as exports print them: which ones, beside which paragraph, and in one line. */

/** The first one is that of a new comment, and of one whose colour is unknown. */
export const COMMENT_COLORS: readonly CommentColor[] = ['yellow', 'blue', 'green', 'pink'];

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
 * Puts a chapter's comments on its blocks, each on the one that holds the passage's beginning, else on the last one with
 * text. Of several that hold it, the one whose surroundings agree most with those of the passage is meant, else the first. It
 * fills the `notes` of the blocks given and returns them.
 */
export function attachNotes(blocks: Block[], notes: readonly StickyNote[] | null | undefined): Block[] {
  if (!notes?.length) return blocks;
  let letters = '';
  const withText = blocks.flatMap((block) => {
    const from = letters.length;
    letters += lettersOf(runsText(block.runs));
    return letters.length > from ? { block, from, to: letters.length } : [];
  });
  for (const note of notes) {
    const at = mostLikelyPlace(letters, note, (from, to) =>
      withText.some((placed) => from >= placed.from && to <= placed.to),
    );
    const { block } = withText.find(({ to }) => at !== undefined && at < to) ?? withText.at(-1) ?? {};
    if (block) block.notes = [...(block.notes ?? []), note];
  }
  return blocks;
}

/** Blanks do not count: where paragraphs end or notes stand, the editor has others than an export. */
const lettersOf = (text: string): string => text.replaceAll(/\s/g, '');

/** Where the beginning of a passage stands among the letters of its chapter, in a place that `isWhole` allows. */
function mostLikelyPlace(
  letters: string,
  { quote, prefix, suffix }: StickyNote,
  isWhole: (from: number, to: number) => boolean,
): number | undefined {
  const [line = '', ...more] = textOf(quote).trim().split('\n');
  const head = lettersOf(oneLine(line).slice(0, QUOTE_MAX));
  const before = lettersOf(textOf(prefix));
  const behind = lettersOf(line).slice(head.length) + (more.length ? '' : lettersOf(textOf(suffix)));
  let best: { at: number; agreement: number } | undefined;
  for (let at = head ? letters.indexOf(head) : -1; at >= 0; at = letters.indexOf(head, at + 1)) {
    const end = at + head.length;
    const agreement =
      commonSuffixLength(letters.slice(Math.max(0, at - before.length), at), before) +
      commonPrefixLength(letters.slice(end, end + behind.length), behind);
    if ((!best || agreement > best.agreement) && isWhole(at, end)) best = { at, agreement };
  }
  return best?.at;
}

/** A comment as one line of plain text. */
export function noteLine(note: Pick<StickyNote, 'quote' | 'text'>): string {
  const quote = oneLine(note.quote);
  const text = oneLine(note.text);
  if (!quote) return text;
  return `on “${shorten(quote, QUOTE_MAX, QUOTE_MAX - 2)}”: ${text}`;
}
