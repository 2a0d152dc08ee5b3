import { Fragment, type Node as PmNode } from '@tiptap/pm/model';
import { NodeSelection, Selection, Transaction } from '@tiptap/pm/state';
import type { Transform } from '@tiptap/pm/transform';
import { withJoinedAccents } from '../../../shared/book/values.ts';
import { blockTextOf } from '../text/textMap.ts';
import { piecesOf, type SearchOptions, type Span, withSignsOf } from './pattern.ts';
import type { SearchMatch } from './searchLayer.ts';

/** Puts other words in the place of matches, without losing a note or a citation that stands between the old ones. */

/**
 * Replaces matches of one document, given in the order of its text; answers how many. No text stays selected: the writer's
 * next letter would take the place of the new words.
 */
export function replaceMatches(
  tr: Transform,
  matches: readonly SearchMatch[],
  replacement: string,
  options: SearchOptions,
): number {
  for (const found of matches.toReversed()) replaceMatch(tr, found, replacement, options);
  if (tr instanceof Transaction && !(tr.selection instanceof NodeSelection))
    tr.setSelection(Selection.near(tr.selection.$to, -1));
  return matches.length;
}

/** Replaces one match; answers where the new words end. */
export function replaceMatch(tr: Transform, found: SearchMatch, replacement: string, options: SearchOptions): number {
  const place = tr.doc.resolve(found.from);
  const content = replacementFor(place.parent, found, replacement, options);
  if (content.size) tr.replaceWith(found.from, found.to, content);
  else tr.delete(found.from, found.to);
  return found.from + content.size;
}

/**
 * What stands in the place of a match. A stretch of the old text that the replacement takes over comes with its letters'
 * forms, notes and line breaks; notes and citations that it does not take over stay, behind the new words.
 */
function replacementFor(block: PmNode, { match }: SearchMatch, replacement: string, options: SearchOptions): Fragment {
  const { text, map } = blockTextOf(block);
  const offsetOf = (index: number) => map[index]! - 1;
  const stretch = ([from, to]: Span) => block.slice(offsetOf(from), offsetOf(to - 1) + 1).content;
  const marks = block.resolve(offsetOf(match.at)).marksAcross(block.resolve(offsetOf(match.at) + 1)) ?? [];
  const taken = new Set<PmNode>();
  const nodes: PmNode[] = [];
  const typed = withJoinedAccents(replacement);
  const words = options.regex ? typed : withSignsOf(text.slice(match.at, match.at + match.length), typed);
  for (const piece of piecesOf(match, words, options, text.length)) {
    if (typeof piece === 'string') {
      nodes.push(block.type.schema.text(piece, marks));
      continue;
    }
    const isOfMatch = piece[0] >= match.at && piece[1] <= match.at + match.length;
    for (const node of stretch(piece).content) {
      // A note is one note, however often its words are taken.
      if (node.isText) nodes.push(node);
      else if (isOfMatch && !taken.has(node)) nodes.push(node);
      if (isOfMatch && !node.isText) taken.add(node);
    }
  }
  const left = stretch([match.at, match.at + match.length]).content.filter(
    (node) => !node.isText && node.type.name !== 'hardBreak' && !taken.has(node),
  );
  return Fragment.from([...nodes, ...left]);
}
