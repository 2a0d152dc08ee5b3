import {
  firstLineOf,
  OPENING,
  opensAnswer,
  isRefusal as refuses,
  withoutOffer,
  withoutRule,
} from '../../shared/ai/talk.ts';
import type { RephraseRequest } from '../../shared/ai/types.ts';

import { withPlainQuotes } from '../../shared/book/values.ts';

/** What was sent along with a passage. */
type Context = Partial<Pick<RephraseRequest, 'before' | 'after'>>;

/** A reply without what some models put around the passage in spite of all rules. */
export function cleanOutput(reply: string, original: string, context: Context = {}): string {
  const hasFences = OWN_FENCE.test(original);
  const passage = inside(hasFences ? reply : inside(reply, FENCE), /<\/?\w*passage>/i).trim();
  const bare = hasFences ? passage : passage.replace(/^```|```$/g, '').trim();
  const steps = [withoutIntroduction, withoutLastOffer, withoutChanges, notSetOff, unquoted, withBackslashes];
  const text = steps.reduce((text, step) => step(text, original), bare);
  return withoutContext(text, original, context);
}

const FENCE = /^[ \t]*```[a-z]*[ \t]*$/im;
/** What the writer has typed is sent with backslashes. */
const OWN_FENCE = /(\\?`){3}/;

/** What two marks hold, whatever is said around them; without such a pair all of the text, but for the marks. */
function inside(text: string, mark: RegExp): string {
  const parts = text.split(mark);
  return parts.length === 3 && parts[1]!.trim() ? parts[1]! : parts.join('');
}

const ABOUT_THE_TASK =
  /\b(versions?|passages?|tone|style|changes|wording|phrasing|draft|rewrit\w+|rephras\w+|revis(ed?|ions?)|edit(s|ed)?|text[eo]?|fassung|testo|adjust\w*|tweak\w*|pasaje|brano|trecho|versi[oó]n\w*|versão)\b|отрывок|вариант|段落|改写|文章/iu;

const linesIn = (text: string): number => text.split('\n').filter((line) => line.trim()).length;

const firstWords = (text: string) => withPlainQuotes(text).trim().toLowerCase().split(/\s+/).slice(0, 2).join(' ');

/** What nobody says in a novel ends an introduction also when the passage goes on in its line. */
const IN_LINE =
  /^[*_]*(sure[,!] )?here(['’]s| is)\b[^\n:]{0,60}\b(rephrased|rewritten|revised|reworded) (passage|version|text|sentence|paragraph)\b[^\n:]{0,40}:[*_]*(?=[ \t]+\S)/i;

/** Drops a first line such as "Here is the rewritten passage:", unless the passage itself begins like that. */
function withoutIntroduction(text: string, original: string): string {
  const parted = text.replace(IN_LINE, '$&\n');
  const { line, rest } = firstLineOf(parted);
  const isAboutTask = ABOUT_THE_TASK.test(line);
  const isAdded = linesIn(parted) > linesIn(original);
  const isIntroduction =
    (isAboutTask && isAdded && opensAnswer(line)) ||
    (line.endsWith(':') && (isAboutTask || isAdded) && OPENING.test(line));
  return isIntroduction && rest && firstWords(line) !== firstWords(original) ? rest : text;
}

/** A letter may end with an offer of its own. */
function withoutLastOffer(text: string, original: string): string {
  const letter = `\n${original.trim()}`;
  const endsWithOffer = withoutOffer(letter) !== letter;
  return linesIn(text) > linesIn(original) && !endsWithOffer ? withoutOffer(text, ABOUT_THE_TASK) : text;
}

/** Drops a note or a list at the end that says what was changed. */
function withoutChanges(text: string, original: string): string {
  const lines = text.split('\n');
  const at = lines.findLastIndex((line) => CHANGES.test(line) && ABOUT_THE_TASK.test(line));
  const isList = at > 0 && lines.slice(at + 1).every((line) => /^\s*([-*•]\s|\d+\.\s|$)/.test(line));
  return isList && linesIn(text) > linesIn(original) ? withoutRule(lines.slice(0, at).join('\n')) : text;
}

const CHANGES = /^[*_#( ]*(note:|(key |main )?changes( made| i made)?:[*_ ]*$)/i;

/** A passage that the model has set off as a quotation. */
function notSetOff(text: string, original: string): string {
  const isSetOff = !original.startsWith('>') && text.split('\n').every((line) => /^(>|\s*$)/.test(line));
  return isSetOff ? text.replace(/^> ?/gm, '').trim() : text;
}

/** A passage that the model has put into quotation marks. */
const unquoted = (text: string, original: string): string =>
  isQuoted(text) && !/^["“]/.test(original.trim()) ? text.slice(1, -1).trim() : text;

/** Whether one pair of double quotes holds the whole text: in “Go,” he said. “Now.” the first pair ends early. */
function isQuoted(text: string): boolean {
  const inside = text.slice(1, -1);
  if (!/^["“].+["”]$/s.test(text) || inside.includes('"')) return false;
  let open = 0;
  for (const character of inside) {
    if (character === '“') open++;
    if (character === '”' && --open < 0) return false;
  }
  return open === 0;
}

/** Many models leave out the backslashes of a passage, which keep the lines of verse apart and the stars in "d*mn". */
function withBackslashes(text: string, original: string): string {
  const verse = /\\\n/.test(original) ? text.replace(BARE_LINE_END, '\\\n') : text;
  if (!original.includes('\\*')) return verse;
  const hasEmphasis = /(?<!\\)\*/.test(original);
  return verse.replace(hasEmphasis ? /(?<=\p{L})\*+(?=\p{L})/gu : /(?<!\\)\*/g, (stars) =>
    stars.replaceAll('*', '\\*'),
  );
}

const BARE_LINE_END = /(?<=[^\\\s>]) *\n(?!(?:> ?)*(?:[^\S\n]*$|(?:[-*+]|#+|\d+[.)])\s))/gm;

const SHORTEST_REPEATED = 20;

/** Small models repeat the paragraphs around the passage, too. In its place, these would stand twice in the text. */
function withoutContext(suggestion: string, original: string, { before = '', after = '' }: Context): string {
  const paragraphsOf = (text: string) => text.split(/\n{2,}/);
  const paragraphs = paragraphsOf(suggestion);
  // No more than were sent can be repeated.
  const lastBefore = paragraphsOf(before.trim()).length - 1;
  const firstBehind = paragraphs.length - paragraphsOf(after.trim()).length;
  const isRepeated = (text: string) => text.length >= SHORTEST_REPEATED && !original.includes(text);
  const textOf = (from: number, to?: number) => paragraphs.slice(from, to).join('\n\n');
  const isBefore = (text: string) => isRepeated(text) && before.trim().endsWith(text);
  const isBehind = (text: string) => isRepeated(text) && after.trim().startsWith(text);
  const start = paragraphs.findLastIndex((_, at) => at <= lastBefore && isBefore(textOf(0, at + 1))) + 1;
  const end = paragraphs.findIndex((_, at) => at > start && at >= firstBehind && isBehind(textOf(at)));
  return (start || end > 0) && start < paragraphs.length ? textOf(start, end < 0 ? undefined : end) : suggestion;
}

/** Whether a model says politely that it will not. */
export const isRefusal = (reply: string, original: string): boolean =>
  ![THE_REQUEST, NO_HELP].some((words) => words.test(original)) && refuses(reply, THE_REQUEST);

/** People and machines in a book refuse things, too. */
const NO_HELP = /\b(can['’]?t|cannot|can not|unable|not able)\b[^.!?\n]{0,30}\b(help|assist|request)/i;

const THE_REQUEST =
  /\b(((help|assist|comply) with|rewrite|rephrase|rewriting|rephrasing) (this|that)|(continue|create|engage|fulfil+|generate|produce|provide|rephrase|rewrite|write)( \w+){1,3} (passages?|requests?|content|text|material)|umschreiben|umformulieren|réécrire|reformuler|reescribir|riscrivere|reescrever)\b/i;
