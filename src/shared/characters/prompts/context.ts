import type { PortraitStyle, Profiles, SetScope } from '../types.ts';

/** The folder beside a set's characters with what AI clients that work in the folder are told. */
export const PROMPTS_DIR = 'prompts';

/** The files that the program writes there. */
export const PROMPT_FILES = {
  format: 'characters-format.md',
  generate: 'characters-generate.md',
  update: 'characters-update.md',
  portrait: 'characters-portrait.md',
} as const;

/** The folder beside them in which an agent keeps its notes while it reads. */
export const WORK_DIR = '.characters-work';

/** What each instruction for an AI is written from. */
export interface PromptContext {
  kind: SetScope['kind'];
  /** The series' name or the book's title. */
  name: string;
  /** The set's folder inside the bookshelf, with forward slashes. */
  folder: string;
  /** In reading order; the folder of a book that is not on this computer is empty. */
  books: { id: string; title: string; folder: string }[];
  formerTitles: string[];
  profiles: Profiles;
  portraitStyle: PortraitStyle;
}

export const isSeries = ({ kind }: PromptContext): boolean => kind === 'series';

export const titlesOf = ({ books, formerTitles }: PromptContext): string[] => [
  ...books.map(({ title }) => title),
  ...formerTitles,
];

export const setNamed = (ctx: PromptContext): string => `the ${ctx.kind} *${ctx.name}*`;

/** How a fact says which chapter it is from. */
export const citation = (ctx: PromptContext, chapter: number): string =>
  isSeries(ctx) ? `(${ctx.books[0]?.title ?? 'Book title'}, ch. ${chapter})` : `(ch. ${chapter})`;

/** Paragraphs and blocks with a blank line between them. */
export const blocks = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join('\n\n');

export const numbered = (items: string[]): string => items.map((item, at) => `${at + 1}. ${item}`).join('\n');
