import { isHistoryTransaction, undoDepth } from '@tiptap/pm/history';
import type { Node as PmNode } from '@tiptap/pm/model';
import type { EditorState, Transaction } from '@tiptap/pm/state';
import { ReplaceStep } from '@tiptap/pm/transform';
import { type Decoration, DecorationSet } from '@tiptap/pm/view';
import { ABBREVIATION } from '../../../shared/characters/names.ts';
import type { Range } from '../marks/anchors.ts';
import { type PlacedBlock, placedBlocks } from '../text/textMap.ts';
import { lettersIn, lettersOf, UNMISTAKABLE } from './letters.ts';

/** What is known of each chapter's passages. Like undo, it is there until the window closes. */
const memories = new Map<string, PassageMemory>();

export function passageMemory(bookId: string, chapterId: string): PassageMemory {
  const key = `${bookId}:${chapterId}`;
  const memory = memories.get(key) ?? new PassageMemory();
  memories.set(key, memory);
  return memory;
}

/** More than undo and redo together ever lead through. */
const MOST_STEPS = 500;

/** An end of a passage: so far into a paragraph that read like this and stood there. */
interface End {
  block: PmNode;
  pos: number;
  offset: number;
}

/** Where a comment's passage was. */
interface Note {
  id: string;
  from: End;
  to: End;
}

/** Where passages near an edit were before it, and how many steps could be undone then. */
interface Step {
  depth: number;
  notes: readonly Note[];
}

/** What the writer types in the place of passages. */
interface NewWords extends Range {
  ids: readonly string[];
}

/**
 * What the positions of the highlights alone do not tell of the passages of a chapter: where an undo brings them back, which
 * words the writer is typing in their place, and which the writer has taken out.
 */
class PassageMemory {
  #steps: readonly Step[] = [];
  #newWords: NewWords | undefined;
  #standing: ReadonlySet<string> = new Set();
  readonly #takenOut = new Set<string>();
  /** Where the last undo has brought passages back, also those whose comments are in another chapter by now. */
  broughtBack: ReadonlyMap<string, Range> = new Map();

  /** Takes down which passages stand in the text. Those that are gone since the last time, the writer has taken out. */
  noteStanding(ids: ReadonlySet<string>, { isFromDisk = false } = {}): void {
    if (!isFromDisk) for (const id of this.#standing) if (!ids.has(id)) this.#takenOut.add(id);
    for (const id of ids) this.#takenOut.delete(id);
    this.#standing = ids;
  }

  /** The chapter is left. Its text may be another one when it is open again, so what is typed then is no part of the new words. */
  leave(): void {
    this.#newWords = undefined;
  }

  /** Nothing has happened to any passage yet. */
  isEmpty(): boolean {
    return !this.#steps.length;
  }

  isTakenOut(id: string): boolean {
    return this.#takenOut.has(id);
  }

  /** Where an edit leaves passages that do not just move along with their words. */
  placesAfter(
    tr: Transaction,
    before: EditorState,
    layer: DecorationSet,
    moved: DecorationSet,
  ): ReadonlyMap<string, Range> {
    if (!isOfWriter(tr)) {
      const words = this.#newWords;
      this.#newWords = words && { ...words, from: tr.mapping.map(words.from, -1), to: tr.mapping.map(words.to, -1) };
      return new Map();
    }
    const changed = changedBlocks(tr);
    this.#note(before, changed.before, layer);
    const isUndo = isHistoryTransaction(tr);
    this.#newWords = isUndo ? undefined : this.#newWordsAfter(tr, before, layer);
    if (!isUndo) return this.#placesOfNewWords(tr.doc, moved);
    this.broughtBack = placesNoted(this.#steps.slice(0, -1), changed.after, moved); // the last one is this very undo
    return this.broughtBack;
  }

  /** Where passages stand whose paragraphs are back. Short ones may well be others, unless they stand where they stood. */
  placesIn(doc: PmNode, isSought: (id: string) => boolean): ReadonlyMap<string, Range> {
    const isBack = ({ block, pos }: End): boolean => {
      const there = pos < doc.content.size ? doc.nodeAt(pos) : null;
      return lettersOf(block).length >= UNMISTAKABLE || (!!there && lettersOf(there) === lettersOf(block));
    };
    const steps = this.#steps.map(({ depth, notes }) => ({
      depth,
      notes: notes.filter(({ id, from, to }) => isSought(id) && isBack(from) && isBack(to)),
    }));
    return placesNoted(steps, placedBlocks(doc), DecorationSet.empty);
  }

  /** Of a step to undo only its beginning is kept: nowhere else do undo and redo lead. */
  #note(before: EditorState, blocks: readonly PlacedBlock[], layer: DecorationSet): void {
    const [first, last] = [blocks[0], blocks.at(-1)];
    const near = first && last ? layer.find(first.pos, last.pos + last.node.nodeSize) : [];
    const notes = near.map(({ from, to, spec: { id } }) => ({
      id,
      from: endAt(before.doc, from),
      to: endAt(before.doc, to),
    }));
    const depth = undoDepth(before);
    const [step, edit] = this.#steps.slice(-2);
    const isWithinStep = step && edit && edit.depth === depth;
    if (!isWithinStep) this.#steps = [...this.#steps.slice(-MOST_STEPS), { depth, notes }];
    else {
      const more = edit.notes.filter(({ id }) => !step.notes.some((note) => note.id === id));
      const whole = { ...step, notes: [...step.notes, ...more] };
      this.#steps = [...this.#steps.slice(0, -2), whole, { depth, notes }];
    }
  }

  #newWordsAfter(tr: Transaction, { selection }: EditorState, layer: DecorationSet): NewWords | undefined {
    const [step, more] = tr.steps;
    if (!(step instanceof ReplaceStep) || more || tr.getMeta('uiEvent')) return undefined;
    const { from, to, slice } = step;
    if (!slice.content.content.every((node) => node.isText)) return undefined;
    const words = this.#newWords;
    if (words && from >= words.from && to <= words.to) return { ...words, to: words.to - (to - from) + slice.size };
    // What is typed brings the cursor into sight, but for a sign that turns into another one. A word that the program
    // replaces leaves the page where it is.
    const isTyped = slice.size > 0 && (tr.scrolledIntoView || slice.size === 1) && !selection.empty;
    if (!isTyped || from !== selection.from || to !== selection.to) return undefined;
    const ids = layer
      .find(from, to)
      .filter((passage) => (passage.from < to && passage.to === to) || (passage.from >= from && passage.to < to))
      .map(({ spec }) => spec.id);
    return ids.length ? { ids, from, to: from + slice.size } : undefined;
  }

  /** The new words are those up to the end of their sentence. */
  #placesOfNewWords(doc: PmNode, moved: DecorationSet): Map<string, Range> {
    const words = this.#newWords;
    if (!words) return new Map();
    const text = doc.textBetween(words.from, words.to);
    const last = [...SENTENCES.segment(text)].find(({ segment }) => !ABBREVIATION.test(segment.trimEnd()));
    const sentence = last ? text.slice(0, last.index + last.segment.length) : text;
    if (sentence.length < text.length) this.#newWords = undefined;
    const now = new Map(findIn(moved, words.ids).map(({ from, spec }) => [spec.id, from]));
    const to = words.from + sentence.trimEnd().length;
    return new Map(
      words.ids
        .map((id): [string, Range] => [id, { from: Math.min(now.get(id) ?? words.from, words.from), to }])
        .filter(([, range]) => range.to > range.from),
    );
  }
}

/** An undo makes paragraphs what they were, so the passages in them are where they were then. */
function placesNoted(steps: readonly Step[], blocks: readonly PlacedBlock[], moved: DecorationSet): Map<string, Range> {
  /** Where the letters behind a place stand now, or with a bias of -1 those before it end. */
  const placeOf = ({ block, pos, offset }: End, bias: 1 | -1): number | undefined => {
    const same = blocks.filter(({ node }) => lettersOf(node) === lettersOf(block));
    const near = same.sort((a, b) => Math.abs(a.pos - pos) - Math.abs(b.pos - pos))[0];
    if (!near) return undefined;
    const { places } = lettersIn(near.node, { from: 0, to: near.node.content.size });
    const index = lettersIn(block, { from: 0, to: offset }).places.length;
    return near.pos + 1 + (bias > 0 ? (places[index] ?? near.node.content.size) : (places[index - 1] ?? -1) + 1);
  };
  const places = new Map<string, Range>();
  for (const note of steps.toReversed().flatMap(({ notes }) => notes)) {
    if (places.has(note.id)) continue;
    const [start, end] = [placeOf(note.from, 1), placeOf(note.to, -1)];
    if (start === undefined && end === undefined) continue;
    const now = start !== undefined && end !== undefined ? undefined : findIn(moved, [note.id])[0];
    const [from, to] = [start ?? now?.from, end ?? now?.to];
    if (from !== undefined && to !== undefined && to > from) places.set(note.id, { from, to });
  }
  return places;
}

/** What another program wrote, and what the editor adds to that, no undo takes back. */
const isOfWriter = (tr: Transaction): boolean =>
  [tr, tr.getMeta('appendedTransaction')].every((cause) => cause?.getMeta('addToHistory') !== false);

const SENTENCES = new Intl.Segmenter(undefined, { granularity: 'sentence' });

export const findIn = (layer: DecorationSet, ids: readonly string[]): Decoration[] =>
  layer.find(undefined, undefined, ({ id }) => ids.includes(id));

function endAt(doc: PmNode, position: number): End {
  const { parent, parentOffset } = doc.resolve(position);
  return { block: parent, pos: position - parentOffset - 1, offset: parentOffset };
}

/** The paragraphs that a transaction made other ones, as they were and as they are. */
function changedBlocks({ before, doc }: Transaction): { before: PlacedBlock[]; after: PlacedBlock[] } {
  const [old, now] = [before.children, doc.children];
  let [same, end] = [0, 0];
  while (same < old.length && old[same] === now[same]) same++;
  while (end < Math.min(old.length, now.length) - same && old.at(-1 - end) === now.at(-1 - end)) end++;
  const start = old.slice(0, same).reduce((size, { nodeSize }) => size + nodeSize, 0);
  const tail = old.slice(old.length - end).reduce((size, { nodeSize }) => size + nodeSize, 0);
  const [was, is] = [before, doc].map((text) => placedBlocks(text, start, text.content.size - tail)) as [
    PlacedBlock[],
    PlacedBlock[],
  ];
  const kept = new Set(was.map(({ node }) => node));
  return { before: was, after: is.filter(({ node }) => !kept.has(node)) };
}
