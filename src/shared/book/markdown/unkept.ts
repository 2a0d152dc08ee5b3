import type { Token } from 'markdown-it';
import { parseFigureTitle } from '../images/figure.ts';
import { oneLine, shorten, withLineFeeds } from '../values.ts';
import { figureIn, figureTitleIn } from './bookBlocks.ts';
import { hasFrontMatter } from './frontMatter.ts';
import { type ParseEnv, parse } from './parser.ts';
import { stripBom } from './stored.ts';

/** The formatting that the chapter editor cannot hold, in the order in which it is listed. */
const UNKEPT_LABELS = {
  link: {
    one: 'link',
    many: 'links',
    effectOnOne: 'the words stay, but the web address is removed',
    effectOnMany: 'the words stay, but the web addresses are removed',
  },
  footnote: {
    one: 'note with no marker in the text ([^1]: …)',
    many: 'notes with no marker in the text ([^1]: …)',
    effectOnOne: 'the note is removed',
    effectOnMany: 'the notes are removed',
  },
  linkDefinition: {
    one: 'line listing a web address ([name]: …)',
    many: 'lines listing web addresses ([name]: …)',
    effectOnOne: 'removed',
    effectOnMany: 'removed',
  },
  table: {
    one: 'table',
    many: 'tables',
    effectOnOne: 'its rows are joined into one paragraph',
    effectOnMany: 'the rows of each are joined into one paragraph',
  },
  image: {
    one: 'picture inside a sentence, list or quote',
    many: 'pictures inside a sentence, list or quote',
    effectOnOne: 'removed (a picture needs a paragraph of its own)',
    effectOnMany: 'removed (a picture needs a paragraph of its own)',
  },
  pictureTitle: {
    one: 'picture title',
    many: 'picture titles',
    effectOnOne: 'replaced by the picture’s layout settings',
    effectOnMany: 'replaced by the pictures’ layout settings',
  },
  codeBlock: {
    one: 'code block (```)',
    many: 'code blocks (```)',
    effectOnOne: 'its lines are joined into one paragraph',
    effectOnMany: 'the lines of each are joined into one paragraph',
  },
  frontMatter: {
    one: 'settings block at the top (between --- lines)',
    many: 'settings blocks at the top (between --- lines)',
    effectOnOne: 'it becomes part of the chapter text',
    effectOnMany: 'they become part of the chapter text',
  },
  deepHeading: {
    one: 'small heading (#### or more)',
    many: 'small headings (#### or more)',
    effectOnOne: 'it becomes a normal paragraph',
    effectOnMany: 'they become normal paragraphs',
  },
  headingInList: {
    one: 'heading inside a list',
    many: 'headings inside a list',
    effectOnOne: 'moved out of the list',
    effectOnMany: 'moved out of the list',
  },
  emptyHeading: {
    one: 'line with only # marks',
    many: 'lines with only # marks',
    effectOnOne: 'removed',
    effectOnMany: 'removed',
  },
} as const;

export type UnkeptKind = keyof typeof UNKEPT_LABELS;
const KINDS = Object.keys(UNKEPT_LABELS) as UnkeptKind[];

/** One kind of formatting that saving the chapter would lose. */
export interface UnkeptFormat {
  kind: UnkeptKind;
  count: number;
  /** The line, from 1, of the first case; 0 when it was not found. */
  line: number;
  /** The first case's words, at most 40 characters; may be empty. */
  sample: string;
}

type Report = (kind: UnkeptKind, line: number, sample: string) => void;

/** What the editor would lose of a chapter; empty for what it can hold. Ordinary prose is not even parsed. */
export function unkeptMarkdown(source: string | null | undefined): UnkeptFormat[] {
  const text = withLineFeeds(stripBom(source ?? ''));
  if (!/[[|#`~]|^[ \t>]*(?:=+|-+)[ \t]*$|^\+\+\+/m.test(text)) return [];

  const found = new Map<UnkeptKind, UnkeptFormat>();
  const report: Report = (kind, line, sample) => {
    const known = found.get(kind);
    if (known) known.count++;
    else found.set(kind, { kind, count: 1, line, sample: cutSample(sample) });
  };
  const lines = text.split('\n');
  const env: ParseEnv = {};
  const tokens = parse(text, env);
  if (hasFrontMatter(lines)) report('frontMatter', 1, lines[1]!);
  reportDefinitions(env, lines, report);
  reportNotes(env, report);
  reportTokens(tokens, report);
  return KINDS.flatMap((kind) => found.get(kind) ?? []);
}

const LONGEST_SAMPLE = 40;

const cutSample = (sample: string): string => shorten(oneLine(sample), LONGEST_SAMPLE);

/** A link definition, inside quotes and list items too. */
const DEFINITION_LINE = /^ {0,3}(?:> {0,4}|(?:[-+*]|\d+[.)]) +)*\[[^\]]+\]:/;

function reportDefinitions({ references }: ParseEnv, lines: readonly string[], report: Report): void {
  if (!references) return;
  const definitions = new Map<string, { text: string; line: number }>();
  for (const [at, text] of lines.entries()) {
    if (!DEFINITION_LINE.test(text)) continue;
    for (const [, label] of text.toUpperCase().matchAll(/\[((?:\\.|[^\][\\])+)\]:/g))
      if (!definitions.has(label!)) definitions.set(label!, { text, line: at + 1 });
  }
  const found = Object.keys(references).map((label) => {
    const { line = 0, text = '' } = definitions.get(label) ?? {};
    return { kind: label.startsWith('^') ? 'footnote' : 'linkDefinition', line, text } as const;
  });
  for (const { kind, line, text } of found.sort((a, b) => (a.line || lines.length) - (b.line || lines.length)))
    report(kind, line, text);
}

/** Notes without a marker, and further definitions of a note: only the first one of a label is read. */
function reportNotes({ notes }: ParseEnv, report: Report): void {
  if (!notes) return;
  const unused = [...notes.defs]
    .filter(([label]) => !notes.used.has(label))
    .map(([label, note]) => ({ label, ...note }));
  for (const { label, text, line } of [...unused, ...notes.extra].sort((a, b) => a.line - b.line))
    report('footnote', line, `[^${label}]: ${text}`);
}

function reportTokens(tokens: readonly Token[], report: Report): void {
  let lists = 0;
  tokens.forEach((token, at) => {
    const line = (token.map?.[0] ?? -1) + 1;
    if (/^(?:bullet|ordered)_list_/.test(token.type)) lists += token.nesting;
    else if (token.type === 'heading_open') reportHeading(token, tokens[at + 1]!.content, lists > 0, report);
    else if (token.type === 'inline') {
      reportInline(token.children ?? [], line, report);
      reportLines(token.content.split('\n'), line, report);
    } else if (token.type === 'figure') reportFigure(token, line, report);
  });
}

function reportFigure(token: Token, line: number, report: Report): void {
  const { src, caption } = figureIn(token);
  const title = figureTitleIn(token);
  reportInline(token.children ?? [], line, report);
  // Without an address there is no picture to keep, and its caption goes with it.
  if (!src) report('image', line, caption);
  else if (title.trim() && !Object.keys(parseFigureTitle(title)).length) report('pictureTitle', line, title);
}

function reportHeading({ tag, markup, map }: Token, text: string, isInList: boolean, report: Report): void {
  const line = map![0] + 1;
  if (!text.trim()) report('emptyHeading', line, markup);
  else if (Number(tag.slice(1)) > 3) report('deepHeading', line, text);
  else if (isInList) report('headingInList', line, text);
}

function reportInline(children: readonly Token[], line: number, report: Report): void {
  let link: Token | undefined;
  let words = '';
  for (const child of children) {
    if (child.type === 'image') report('image', line, child.content || String(child.attrGet('src') ?? ''));
    if (child.type === 'link_open' && child.markup !== 'autolink') {
      link = child;
      words = '';
    } else if (child.type === 'link_close' && link) {
      report('link', line, words || String(link.attrGet('href') ?? ''));
      link = undefined;
    } else if (link) words += child.content;
  }
}

const DELIMITER_ROW = /^\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?$/;
const CODE_FENCE = /^ {0,3}(?:`{3}|~{3})/;

/** Tables and code blocks read as one paragraph of several lines. */
function reportLines(lines: readonly string[], line: number, report: Report): void {
  if (lines.length < 2) return;
  const rows = lines.filter((row) => row.includes('|'));
  if (rows.length > 1 && rows.some((row) => DELIMITER_ROW.test(row.trim()))) report('table', line, '');
  if (lines.some((row) => CODE_FENCE.test(row))) report('codeBlock', line, '');
}

/** The list in words for the writer, one line for each kind, and "and more" after `max` lines. */
export function describeUnkept(list: readonly UnkeptFormat[], { max = Number.POSITIVE_INFINITY } = {}): string[] {
  const lines = list.filter(({ kind }) => Object.hasOwn(UNKEPT_LABELS, kind)).map(describe);
  return lines.length > max ? [...lines.slice(0, max), 'and more'] : lines;
}

function describe({ kind, count, sample }: UnkeptFormat): string {
  const { one, many, effectOnOne, effectOnMany } = UNKEPT_LABELS[kind];
  const words =
    count === 1 ? `${kind === 'frontMatter' ? 'A' : '1'} ${one}: ${effectOnOne}` : `${count} ${many}: ${effectOnMany}`;
  const hasSample = sample && kind !== 'frontMatter' && kind !== 'emptyHeading';
  return hasSample ? `${words} (such as “${sample}”)` : words;
}

/** Whether writing `after` over `before` loses some of the formatting that the editor cannot hold. */
export function dropsUnkept(before: string, after: string): boolean {
  const had = unkeptMarkdown(before);
  if (!had.length) return false;
  const left = new Map(unkeptMarkdown(after).map(({ kind, count }) => [kind, count]));
  return had.some(({ kind, count }) => (left.get(kind) ?? 0) < count);
}
