import type { Node as PmNode } from '@tiptap/pm/model';
import { schema } from './nodes.ts';

/** A picture or a break is a line of its own. */
export const THING = '▣';
export const NOTE = '¹';
export const LINE_BREAK = '↵';
const IN_LINE: Record<string, string> = { noteRef: NOTE, hardBreak: LINE_BREAK };

export interface Line {
  text: string;
  /** What it is and stands in. */
  form: string;
  depth: number;
  /** Whether a quote or a list's item begins with it. */
  isFirst: boolean;
  /** Where it begins in the document. */
  start: number;
}

/** The plain model of a chapter: lines of signs, one below the other. */
export function linesOf(chapter: PmNode): Line[] {
  const lines: Line[] = [];
  chapter.descendants((node, pos, parent, index) => {
    if (!node.isTextblock && !node.isAtom) return true;
    lines.push({
      text: node.isAtom ? THING : node.textBetween(0, node.content.size, '', ({ type }) => IN_LINE[type.name]!),
      form: `${node.type.name} in ${parent!.type.name}`,
      depth: chapter.resolve(pos).depth,
      isFirst: parent !== chapter && !index,
      start: node.isAtom ? pos : pos + 1,
    });
    return false;
  });
  return lines;
}

/** The lines as one text, without the empty ones at the end, where the editor keeps one. */
export const textOf = (lines: readonly Pick<Line, 'text'>[]): string =>
  trimmed(lines.map(({ text }) => text).join('\n'));
const trimmed = (text: string) => text.replace(/\n+$/, '');

/** A place between two signs, or on the one behind it. */
export interface Place {
  line: number;
  offset: number;
}

export const positionOf = (lines: readonly Line[], { line, offset }: Place): number => lines[line]!.start + offset;

/** What each key writes. The others take away. */
export const WRITTEN: Record<string, string> = { x: 'x', Enter: '\n', 'Shift+Enter': LINE_BREAK, é: 'é', 日本: '日本' };

const indexOf = (lines: readonly Line[], { line, offset }: Place): number =>
  lines.slice(0, line).reduce((length, { text }) => length + text.length + 1, offset);

/** Two lines without what parts them: an empty one is gone, and so is a thing beside words. Answers what is left. */
export function withoutBorder(lines: readonly Line[], at: number): readonly Line[] {
  const [upper, lower] = [lines[at], lines[at + 1]];
  if (!upper || !lower) return lines;
  const isLowerLeft = !upper.text || (upper.text === THING && lower.text);
  const isUpperLeft = !lower.text || lower.text === THING;
  const left = isLowerLeft ? lower : isUpperLeft ? upper : { ...upper, text: upper.text + lower.text };
  return lines.toSpliced(at, 2, left);
}

/** The text that a key leaves where words are selected, or nothing is. Two texts where either is right. */
export function afterKey(lines: readonly Line[], from: Place, to: Place, key: string): string[] {
  const text = lines.map((line) => line.text).join('\n');
  const [start, end] = [indexOf(lines, from), indexOf(lines, to)];
  const written = WRITTEN[key];
  const replaced = trimmed(text.slice(0, start) + (written ?? '') + text.slice(end));
  if (start < end || written) {
    const { text: own, depth } = lines[from.line]!;
    // Enter in an empty line of a list or a quote ends that.
    return key === 'Enter' && !own && depth ? [replaced, trimmed(text)] : [replaced];
  }
  const isForward = key.endsWith('Delete');
  const { text: own, isFirst } = lines[from.line]!;
  const beside = isForward ? own.slice(from.offset) : own.slice(0, from.offset);
  if (!beside) {
    const border = isForward ? from.line : from.line - 1;
    return [!isForward && isFirst ? trimmed(text) : textOf(withoutBorder(lines, border))];
  }
  const without = (length: number) =>
    trimmed(
      isForward ? text.slice(0, start) + text.slice(start + length) : text.slice(0, start - length) + text.slice(start),
    );
  if (!key.startsWith('Control+')) return [without(1)];
  // One word with the blanks around it, or one thing that is none
  const lengths = Array.from({ length: beside.length }, (_, at) => at + 1);
  return lengths
    .filter((length) => {
      const taken = isForward ? beside.slice(0, length) : beside.slice(-length);
      return length === 1 || !/[¹↵]|\S\s+\S/.test(taken);
    })
    .map(without);
}

/** The text that a key leaves where a thing or a note is selected: what is written goes behind it. */
export function afterKeyOn(lines: readonly Line[], place: Place, key: string): string[] {
  const written = WRITTEN[key];
  const at = indexOf(lines, place);
  const text = lines.map((line) => line.text).join('\n');
  const [before, sign, behind] = [text.slice(0, at), text[at]!, text.slice(at + 1)];
  const left =
    sign === NOTE
      ? [written ? before + sign + written + behind : before + behind]
      : written
        ? [`${before}${sign}\n${/\s|↵/.test(written) ? '' : written}${behind}`, `${before}\n${sign}${behind}`]
        : [before + behind.slice(1), before.slice(0, -1) + behind];
  return left.map(trimmed);
}

/** A chapter with all that it can hold, in any order and one in the other. */
export function randomChapter(random: () => number): PmNode {
  const oneOf = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)] as Item;
  const some = (most: number, make: () => PmNode): PmNode[] =>
    Array.from({ length: 1 + Math.floor(random() * most) }, make);
  const sign = () => {
    const text = oneOf(['a', 'bc', 'd e', 'f.', '']);
    return text ? schema.text(text) : schema.node(oneOf(['noteRef', 'hardBreak']));
  };
  const line = (type: string) => schema.node(type, null, random() < 0.8 ? some(3, sign) : []);
  const item = (depth: number) =>
    schema.node(
      'listItem',
      null,
      some(3, () => block(depth, IN_ITEM)),
    );
  const block = (depth: number, types: readonly string[]): PmNode => {
    const type = depth > 4 ? 'paragraph' : oneOf(types);
    if (type.endsWith('List'))
      return schema.node(
        type,
        null,
        some(3, () => item(depth + 2)),
      );
    if (type === 'blockquote')
      return schema.node(
        type,
        null,
        some(3, () => block(depth + 1, IN_QUOTE)),
      );
    return type === 'paragraph' || type === 'heading' ? line(type) : schema.node(type);
  };
  return schema.node('doc', null, [...some(5, () => block(0, ANYWHERE)), schema.node('paragraph')]);
}

const IN_ITEM = ['paragraph', 'paragraph', 'paragraph', 'blockquote', 'bulletList', 'orderedList', 'horizontalRule'];
const IN_QUOTE = [...IN_ITEM, 'heading'];
const ANYWHERE = [...IN_QUOTE, 'heading', 'figure', 'pageBreak'];
