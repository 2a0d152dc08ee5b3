import { Mark, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model';
import { type EditorState, Selection, TextSelection, type Transaction } from '@tiptap/pm/state';
import { insertPoint, ReplaceStep, StepMap, Transform } from '@tiptap/pm/transform';
import { withPlainQuotes } from '../../../shared/book/values.ts';
import {
  type Change,
  type Comparison,
  compareTokens,
  isInWord,
  isStillSelected,
  placeAfter,
  startOf,
  type Token,
  unchangedPlaces,
  WORDS,
} from '../../kit/changes.ts';
import type { Range } from '../marks/anchors.ts';
import { changedRanges } from '../marks/changedRanges.ts';
import { outerEdge } from './blankLines.ts';
import { placedBlocks } from './textMap.ts';

/** Where the writer was last by themselves, and in which text. */
export type Writer = Pick<EditorState, 'doc' | 'selection'>;

/**
 * The words that came from disk and are as they came. The editor keeps each of its nodes until it changes, so no typed letter
 * is in one of these, and undo has nothing to take out of it.
 */
const fromDisk = new WeakSet<PmNode>();

/** Takes down that the blocks of a document, or those in some ranges, are as they came from disk. */
export function noteFromDisk(doc: PmNode, ranges: readonly Range[] = [{ from: 0, to: doc.content.size }]): void {
  for (const range of ranges) for (const node of inlineNodes(doc, range)) fromDisk.add(node);
}

function inlineNodes(doc: PmNode, { from, to }: Range): PmNode[] {
  const nodes: PmNode[] = [];
  doc.nodesBetween(outerEdge(doc, from, 'before'), outerEdge(doc, to, 'after'), (node) => {
    if (node.isInline) nodes.push(node);
  });
  return nodes;
}

/**
 * Makes the document another one by what differs between them, word by word: all that stands unchanged keeps its place for
 * whoever knows one, such as the cursor, a highlight or an open dialog. `begin` makes an empty transaction.
 */
export function takeIn(begin: () => Transaction, next: PmNode, { doc: left, selection }: Writer): Transaction {
  const { doc } = begin();
  const text = new Goal(next, doc);
  keepBlanks(text);
  const goal = new Goal(text.doc, left);
  const cursor = selection instanceof TextSelection && selection.empty ? keepCursor(selection.$head, goal) : undefined;
  const { compared } = left === doc ? goal : new Goal(goal.doc, doc);

  let tr = begin();
  try {
    for (const change of wholeChanges(compared)) {
      const { from, to, newFrom, newTo } = inPositions(compared, change);
      const at = from + tr.doc.content.size - doc.content.size;
      tr.step(new ReplaceStep(at, at + to - from, goal.doc.slice(newFrom, newTo)));
    }
  } catch (error) {
    console.error('A text from disk could not be taken in by its changes', error);
  }
  if (!tr.doc.eq(goal.doc)) tr = begin().step(new ReplaceStep(0, doc.content.size, new Slice(goal.doc.content, 0, 0)));
  if (!tr.docChanged) return tr;

  if (selection instanceof TextSelection) {
    const { from, to, anchor, head } = selection;
    const place = (pos: number) => cursor ?? goal.placeOf(pos, pos === from && from < to ? 1 : -1);
    const selected = TextSelection.between(tr.doc.resolve(place(anchor)), tr.doc.resolve(place(head)));
    const textOf = (doc: PmNode, range: Selection) => withPlainQuotes(doc.textBetween(range.from, range.to, '\n'));
    const isSame = isStillSelected(textOf(left, selection), textOf(tr.doc, selected));
    tr.setSelection(isSame ? selected : Selection.near(selected.$to, -1));
  }
  return exchangedForUndo(tr);
}

/** A word, a sign, a note, an empty block, or the beginning or end of one that holds something. */
interface DocToken extends Token {
  /** As it reads, where the key leaves out what does not matter. */
  text: string;
  node: PmNode;
  /** What is blank is in no file when it stands at an end. The marker of an empty list item is. */
  kind: 'begin' | 'end' | 'blank' | 'other';
  /** The kinds of blocks that are open behind it. */
  inside: string;
}

/** No file keeps these at the ends of a paragraph. */
const isBlank = (text: string): boolean => /^[ \t]*$/.test(text);

const isEmpty = (node: PmNode): boolean =>
  !node.isLeaf && node.children.every((child) => (child.isText ? isBlank(child.text!) : isEmpty(child)));

/** Blocks that stand in both documents as they are count as one, or a long chapter would take seconds. */
function tokensOf(doc: PmNode, common: ReadonlySet<string>): DocToken[] {
  const tokens: DocToken[] = [];
  const add = (token: Omit<DocToken, 'from' | 'to'>, size: number) => {
    const from = tokens.at(-1)?.to ?? 0;
    tokens.push({ ...token, from, to: from + size });
  };
  const read = (node: PmNode, around: string): void => {
    const { name } = node.type;
    const token = { node, text: '', kind: 'other', inside: around } as const;
    if (node.isText)
      for (const [text] of node.text!.matchAll(WORDS))
        add({ ...token, text, key: withPlainQuotes(text), kind: isBlank(text) ? 'blank' : 'other' }, text.length);
    else if (isEmpty(node))
      add({ ...token, key: `empty ${name}`, kind: /list/i.test(String(node)) ? 'other' : 'blank' }, node.nodeSize);
    else if (node.isLeaf) add({ ...token, key: `${name} ${JSON.stringify(node.attrs)}` }, node.nodeSize);
    else {
      const kind = node.isTextblock ? 'text' : name.replace(/^\w+List$/, 'list'); // what can become one another in its place
      const inside = `${around} ${kind}`;
      add({ ...token, key: `begin ${kind}`, kind: 'begin', inside }, 1);
      for (const child of node.children) read(child, inside);
      add({ ...token, key: `end ${kind}`, kind: 'end' }, 1);
    }
  };
  for (const node of doc.children) {
    const { textContent: text } = node;
    if (common.has(text)) add({ key: `all ${text}`, text, node, kind: 'other', inside: '' }, node.nodeSize);
    else read(node, '');
  }
  return tokens;
}

/** The texts of the blocks that both documents have, each as often. */
function commonTexts(one: PmNode, other: PmNode): Set<string> {
  const [blocks, others] = [one, other].map(({ children }) => Map.groupBy(children, (node) => node.textContent));
  const isCommon = ([text, nodes]: [string, PmNode[]]) => {
    const same = others!.get(text);
    return text !== '' && same?.length === nodes.length && nodes.every((node, at) => node.eq(same[at]!));
  };
  return new Set([...blocks!].filter(isCommon).map(([text]) => text));
}

/** What the document is to become: the text from disk, and what of the writer's is in no file. */
class Goal extends Transform {
  readonly #shown: PmNode;
  #known: { doc: PmNode; compared: Comparison<DocToken> } | undefined;

  constructor(next: PmNode, shown: PmNode) {
    super(next);
    this.#shown = shown;
  }

  /** How the document that is shown differs from it. */
  get compared(): Comparison<DocToken> {
    const [shown, { doc }] = [this.#shown, this];
    if (this.#known?.doc !== doc) {
      const common = commonTexts(shown, doc);
      this.#known = {
        doc,
        compared: compareTokens(tokensOf(shown, common), tokensOf(doc, common)),
      };
    }
    return this.#known.compared;
  }

  /** Where a place in the document that is shown is in it. A paragraph that was moved takes along who is in it. */
  placeOf(pos: number, side?: -1 | 1): number {
    const { parent, parentOffset } = this.#shown.resolve(pos);
    const text = parent.textContent.trimEnd();
    const [here, there] = [this.#shown, this.doc].map((doc) =>
      placedBlocks(doc).filter(({ node }) => node.textContent.trimEnd() === text),
    );
    if (!parent.isTextblock || !text || here!.length !== 1 || there!.length !== 1)
      return placeAfter(this.compared, pos, side);
    const { node, pos: start } = there![0]!;
    return start + 1 + Math.min(parentOffset, node.content.size);
  }

  /** Puts a part of the document that is shown into it. */
  keep(at: number, from: number, to: number): void {
    this.step(new ReplaceStep(at, at, this.#shown.slice(from, to)));
  }
}

const inPositions = ({ before, after }: Comparison<DocToken>, { from, to, newFrom, newTo }: Change): Change => ({
  from: startOf(before, from),
  to: startOf(before, to),
  newFrom: startOf(after, newFrom),
  newTo: startOf(after, newTo),
});

/** Where a place in a document is in another one, which has come in its stead. */
export const placeIn = (next: PmNode, doc: PmNode, pos: number): number => new Goal(next, doc).placeOf(pos);

/** Blanks at the ends of a paragraph and empty paragraphs at those of the chapter are in no file, so their lack is no news. */
function keepBlanks(goal: Goal): void {
  const { compared } = goal;
  const { before, changes } = compared;
  for (const change of changes.toReversed()) {
    const gone = before.slice(change.from, change.to);
    const [previous, following] = [before[change.from - 1], before[change.to]];
    const isAtEdge = !previous || !following || previous.kind === 'begin' || following.kind === 'end';
    if (change.newFrom < change.newTo || !isAtEdge || gone.some(({ kind }) => kind !== 'blank')) continue;
    const { from, to, newFrom } = inPositions(compared, change);
    goal.keep(newFrom, from, to);
  }
}

/**
 * Answers where the writer goes on. The empty paragraph that the cursor stands in stays; so does the blank, lest what is typed
 * next becomes part of another word.
 */
function keepCursor($cursor: ResolvedPos, goal: Goal): number {
  const { doc, pos, parent } = $cursor;
  const { compared } = goal;
  if (isEmpty(parent) && !isEmpty(doc)) {
    let { depth } = $cursor;
    while (isEmpty($cursor.node(depth - 1))) depth--;
    const [start, block] = [$cursor.before(depth), $cursor.node(depth)];
    const at = insertPoint(goal.doc, placeAfter(compared, start), block.type);
    const there = at !== null && goal.doc.nodeAt(at);
    if (there && isEmpty(there)) return at + Math.min(pos - start, there.nodeSize - 1);
    if (at !== null) {
      goal.insert(at, block);
      return at + pos - start;
    }
  }
  const at = Selection.near(goal.doc.resolve(goal.placeOf(pos)), -1).head;
  const keepBlank = (place: number) => goal.insert(place, doc.type.schema.text(' ', goal.doc.resolve(place).marks()));
  if (!isWord(doc, pos) && isWord(goal.doc, at)) {
    // Behind a word or sign that is gone: now behind the one before it.
    if (!isBlank(doc.textBetween(pos - 1, pos)) && goal.doc.textBetween(at - 1, at) === ' ') return at - 1;
    keepBlank(at);
  }
  if (isBlank(doc.textBetween(pos - 1, pos)) && isWord(goal.doc, at - 1)) {
    keepBlank(at);
    return at + 1;
  }
  return at;
}

/** Whether a word stands right behind a place. */
const isWord = (doc: PmNode, pos: number): boolean => pos < doc.content.size && isInWord(doc.textBetween(pos, pos + 1));

/** What reads the same may still have another form: other quotation marks, bold letters, another kind of heading. */
function isSame(one: DocToken, other: DocToken): boolean {
  if (one.kind === 'end') return true;
  if (one.kind === 'begin') return one.node.sameMarkup(other.node);
  if (!one.node.isText) return one.node.eq(other.node);
  return one.text === other.text && Mark.sameSet(one.node.marks, other.node.marks);
}

/** All changes, those of form included. Each ends where the same blocks are open on both sides, so that it is a step of its own. */
function wholeChanges(compared: Comparison<DocToken>): Change[] {
  const { before, after, changes } = compared;
  const ofForm = [...unchangedPlaces(compared)]
    .filter(([at, newAt]) => before[at] && !isSame(before[at], after[newAt]!))
    .map(([from, newFrom]) => ({ from, to: from + 1, newFrom, newTo: newFrom + 1 }));
  const whole: Change[] = [];
  let isWhole = true;
  for (const change of [...changes, ...ofForm].sort((a, b) => a.from - b.from || a.newFrom - b.newFrom)) {
    const last = whole.at(-1);
    if (last && (!isWhole || last.to === change.from))
      whole[whole.length - 1] = { ...change, from: last.from, newFrom: last.newFrom };
    else whole.push(change);
    isWhole = (before[change.to - 1]?.inside ?? '') === (after[change.newTo - 1]?.inside ?? '');
  }
  return whole;
}

/**
 * Undo is told that whole blocks were exchanged: an edit undone later would take letters of the new text for those that the
 * writer had typed. Where they had typed nothing, it can only bring back what they had deleted beside a block, and finds the
 * place. For everybody else both maps together change nothing.
 */
function exchangedForUndo(tr: Transaction): Transaction {
  const blocks: number[] = [];
  const back = tr.mapping.invert();
  let end = 0;
  for (const changed of changedRanges(tr)) {
    const from = Math.max(end, outerEdge(tr.doc, changed.from, 'before'));
    const to = outerEdge(tr.doc, changed.to, 'after');
    const before = inlineNodes(tr.before, { from: back.map(changed.from, -1), to: back.map(changed.to) });
    const isTyped = before.some((node) => !fromDisk.has(node));
    if (to <= from || !(isTyped || isAtStart(tr.doc, changed.from))) continue;
    blocks.push(from, to - from, 0);
    end = to;
  }
  const takenOut = new StepMap(blocks);
  tr.mapping.appendMap(takenOut);
  tr.mapping.appendMap(takenOut.invert(), tr.mapping.maps.length - 1);
  return tr;
}

/** What was deleted before a block would come back behind its new first word. */
function isAtStart(doc: PmNode, position: number): boolean {
  const { parentOffset, depth } = doc.resolve(position);
  return depth === 0 || parentOffset === 0;
}
