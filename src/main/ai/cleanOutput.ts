/** A reply without what some models put around the passage in spite of all rules. */
export function cleanOutput(reply: string, original: string): string {
  const bare = inside(inside(reply, FENCE), /<\/?passage>/i)
    .trim()
    .replace(/^```/, '')
    .replace(/```$/, '')
    .trim();
  const text = withoutChanges(withoutOffer(withoutIntroduction(bare, original), original), original);
  return isQuoted(text) && !/^["“]/.test(original.trim()) ? text.slice(1, -1).trim() : text;
}

const FENCE = /^[ \t]*```[a-z]*[ \t]*$/im;

/** What two marks hold, whatever is said around them; without such a pair all of the text, but for the marks. */
function inside(text: string, mark: RegExp): string {
  const parts = text.split(mark);
  return parts.length === 3 && parts[1]!.trim() ? parts[1]! : parts.join('');
}

const OPENING =
  /^(here['’]s\b|here is\b|sure[,!]|(the )?(rephrased|rewritten|revised|edited) (passage|version|text)\b)/i;
/** Only with more signs than these words: people in novels say them, too. In other languages, what models begin with there. */
const POLITE_OPENING = /^(certainly|of course|absolutely|hier ist|voici|aquí (tienes|está)|aqui está|ecco)(?!\p{L})/iu;
const POLITE_WORD = /^(sure|certainly|of course|absolutely)[.!]$/i;
const OFFER =
  /^(let me know|feel free|would you like|do you want|if you['’]d like|if you want|i hope|i can also|happy to)\b/i;
const ABOUT_THE_TASK =
  /\b(versions?|passages?|tone|style|wording|phrasing|draft|rewrit\w+|rephras\w+|revis(ed?|ions?)|edit(s|ed)?|text[eo]?|testo|adjust\w*|tweak\w*|pasaje|brano|trecho|versi[oó]n\w*|versão)\b/iu;

const linesIn = (text: string): number => text.split('\n').filter((line) => line.trim()).length;

const firstWords = (text: string) => text.trim().toLowerCase().replaceAll('’', "'").split(/\s+/).slice(0, 2).join(' ');

/** A line as it reads, without emphasis and the marks of a heading. */
const wordsOf = (line: string): string => line.replace(/[*_#]/g, '').trim();

/** Drops a first line such as "Here is the rewritten passage:", unless the passage itself begins like that. */
function withoutIntroduction(text: string, original: string): string {
  const lines = text.split('\n');
  const next = POLITE_WORD.test(wordsOf(lines[0]!)) ? lines.findIndex((line, at) => at > 0 && line.trim()) : 0;
  const line = wordsOf(lines.slice(0, next + 1).join(' '));
  const isAboutTask = ABOUT_THE_TASK.test(line);
  const isAdded = linesIn(text) > linesIn(original);
  const isIntroduction =
    (isAboutTask && isAdded && (OPENING.test(line) || POLITE_OPENING.test(line))) ||
    (line.endsWith(':') && (isAboutTask || isAdded) && OPENING.test(line));
  const rest = withoutRule(lines.slice(next + 1));
  return isIntroduction && rest && firstWords(line) !== firstWords(original) ? rest : text;
}

/** Drops a last line such as "Let me know if you'd like another version." */
function withoutOffer(text: string, original: string): string {
  const lines = text.split('\n');
  const line = wordsOf(lines.at(-1)!);
  const isOffer = OFFER.test(line) && ABOUT_THE_TASK.test(line) && linesIn(text) > linesIn(original);
  return isOffer ? withoutRule(lines.slice(0, -1)) : text;
}

/** Drops a list at the end that says what was changed. */
function withoutChanges(text: string, original: string): string {
  const lines = text.split('\n');
  const at = lines.findLastIndex((line) => /^(key |main )?changes( made| i made)?:$/i.test(wordsOf(line)));
  const isList = at > 0 && lines.slice(at + 1).every((line) => /^\s*([-*•]\s|\d+\.\s|$)/.test(line));
  return isList && linesIn(text) > linesIn(original) ? withoutRule(lines.slice(0, at)) : text;
}

/** Joins lines, without the rule that parts the passage from what is said of it. */
function withoutRule(lines: readonly string[]): string {
  const text = lines.join('\n').trim();
  return text
    .replace(/^---\n/, '')
    .replace(/\n---$/, '')
    .trim();
}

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

/** Whether a model says politely that it will not. */
export function isRefusal(reply: string, original: string): boolean {
  const isOneParagraph = !reply.trim().includes('\n') && reply.length < LONGEST_REFUSAL;
  return (
    isOneParagraph &&
    REFUSAL.test(reply.trim().replace(APOLOGY, '')) &&
    THE_REQUEST.test(reply) &&
    !THE_REQUEST.test(original)
  );
}

const LONGEST_REFUSAL = 600;
const APOLOGY =
  /^((i['’]m (very |really )?|i am )?sorry|i apologi[sz]e|i['’]m afraid|unfortunately|as an ai\b[^,]*)\b[\s,.]*(but )?/i;
const REFUSAL = /^i(['’]m| am)? (can['’]?t|cannot|can not|won['’]t|will not|unable to|not able to|must decline)\b/i;
const THE_REQUEST = /\b(passages?|requests?|rewrit\w+|rephras\w+|content|guidelines)\b/i;
