import type { Node as PmNode } from '@tiptap/pm/model';
import type { Mappable } from '@tiptap/pm/transform';
import type { TextAnchor } from '../../../shared/book/types.ts';
import { commonPrefixLength, commonSuffixLength, escapeRegExp } from '../../../shared/book/values.ts';
import { type DocTextMap, docTextMap } from '../text/textMap.ts';

/** So much of the text around a passage is kept with it, and so much is looked at to get it. */
const CONTEXT_LENGTH = 40;
const CONTEXT_REACH = 80;

const BLOCK_GAP = '\n\n';
const MARKER = '\uFFFC';

export interface Range {
  from: number;
  to: number;
}

/** Every run of white space as one blank; nothing is cut off at the ends. */
const collapseSpaces = (text: string): string => text.replace(/\s+/g, ' ');

/** What a passage is found by once the text around it has changed. Whatever is no text stands in it as a blank. */
export function anchorOf(doc: PmNode, from: number, to: number): TextAnchor {
  const textOf = (start: number, end: number) => doc.textBetween(start, end, BLOCK_GAP, ' ');
  return {
    quote: textOf(from, to),
    prefix: collapseSpaces(textOf(Math.max(0, from - CONTEXT_REACH), from)).slice(-CONTEXT_LENGTH),
    suffix: collapseSpaces(textOf(to, Math.min(doc.content.size, to + CONTEXT_REACH))).slice(0, CONTEXT_LENGTH),
  };
}

/** A passage that is looked for. */
export interface SoughtPassage extends Partial<TextAnchor> {
  /** The writer has taken it out, so the same words elsewhere are others, be they the only ones. */
  isTakenOut?: boolean;
}

/**
 * Where a passage stands in the text; null when it is gone. Of several that read the same, the one whose surroundings
 * agree most is meant, if enough of them does: words that stand everywhere are found everywhere.
 */
export function locateAnchor({ text, toPos }: DocTextMap, anchor: SoughtPassage): Range | null {
  const { quote = '', prefix = '', suffix = '', isTakenOut = false } = anchor;
  if (!quote.trim()) return null;
  const places = [...occurrences(text, quote)];
  const before = ({ at }: Place) => commonSuffixLength(plain(text.slice(Math.max(0, at - CONTEXT_REACH), at)), prefix);
  const behind = ({ end }: Place) => commonPrefixLength(plain(text.slice(end, end + CONTEXT_REACH)), suffix);
  const best = places.length > 1 ? firstOfMost(places, (place) => before(place) + behind(place)) : places[0];
  if (best && (places.length > 1 || isTakenOut)) {
    const [agreed, following] = [before(best), behind(best)];
    const stored = quote.length + prefix.length + suffix.length;
    if (!isEnough(quote.length + agreed + following, stored)) return null;
    // What stood beside it now stands beside other words, which may well begin alike.
    const isBetweenBoth = isEnough(agreed, prefix.length) && isEnough(following, suffix.length);
    if (isTakenOut && !isBetweenBoth && !isEnough(quote.length, stored)) return null;
  }
  if (!best) {
    const words = quote.trim(); // a blank at the end of a paragraph is not stored with the chapter
    return words === quote ? null : locateAnchor({ text, toPos }, { ...anchor, quote: words });
  }
  const range = { from: toPos(best.at), to: toPos(best.end, -1) };
  return range.to > range.from ? range : null;
}

const isEnough = (agreeing: number, stored: number): boolean => 3 * agreeing >= stored;

/** Where a quote may stand in a text. */
interface Place {
  at: number;
  end: number;
}

function firstOfMost<Item>(items: readonly Item[], measure: (item: Item) => number): Item | undefined {
  let best: { item: Item; most: number } | undefined;
  for (const item of items) {
    const most = measure(item);
    if (!best || most > best.most) best = { item, most };
  }
  return best?.item;
}

/** A text as an anchor has it around its passage. */
const plain = (text: string) => collapseSpaces(text.replaceAll(MARKER, ' '));

/** A blank of a quote was a blank, a note, a citation or a line break. */
const ANY_BLANK = `[ \\n${MARKER}]`;
const OTHER_BLANK = new RegExp(`[\\n${MARKER}]`);

/** The text searched last with nothing but plain blanks: many passages are looked for in the same one. */
let searched = { text: '', blanked: '' };

/** Every place at which a quote may stand, overlapping ones too. */
function* occurrences(text: string, quote: string): Generator<Place> {
  if (!OTHER_BLANK.test(quote)) {
    // Within a paragraph, as most are: far quicker than a pattern.
    if (searched.text !== text) searched = { text, blanked: text.replaceAll('\n', ' ').replaceAll(MARKER, ' ') };
    const { blanked } = searched;
    for (let at = blanked.indexOf(quote); at >= 0; at = blanked.indexOf(quote, at + 1))
      yield { at, end: at + quote.length };
    return;
  }
  const pattern = new RegExp(patternOf(quote), 'g');
  for (let found = pattern.exec(text); found; found = pattern.exec(text)) {
    yield { at: found.index, end: found.index + found[0].length };
    pattern.lastIndex = found.index + 1;
  }
}

/** What stands between two paragraphs, empty ones too. The look ahead keeps the search from going back and forth in it. */
const ANY_GAP = `(?=${ANY_BLANK}*${BLOCK_GAP})${ANY_BLANK}+`;

/**
 * A paragraph of one blank was a picture or a page break, which the text that is searched does not have. Blanks beside a
 * new paragraph, as Enter leaves them within a sentence, are not stored with the chapter.
 */
const patternOf = (quote: string): string =>
  quote
    .split(BLOCK_GAP)
    .map((paragraph, at, { length }) => (at < length - 1 ? paragraph.trimEnd() : paragraph))
    .filter((paragraph) => paragraph.trim())
    .map((paragraph, at) => (at ? paragraph.trimStart() : paragraph))
    .map((words) => escapeRegExp(words).replaceAll(' ', ANY_BLANK))
    .join(ANY_GAP);

/** Where passages stand by now, with one reading of the text. */
export function findAnchors(doc: PmNode, anchors: readonly SoughtPassage[]): (Range | null)[] {
  if (!anchors.length) return [];
  const map = docTextMap(doc);
  return anchors.map((anchor) => locateAnchor(map, anchor));
}

/** Where a passage stands after changes of the text; null when nothing of it is left. */
export function mapRange(range: Range, changes: Mappable): Range | null {
  const [from, to] = [changes.map(range.from, 1), changes.map(range.to, -1)];
  return to > from ? { from, to } : null;
}
