import type { ImportParagraph } from '../paragraphs.ts';

/** Chapters often open with some words in small capitals, which a PDF has as capitals. */

const NAMES = /(?<=[\p{Ll},;] )(\p{Lu}\p{Ll}+)/gu;
const OPENING =
  /^([“‘"'(]*)((?:[\p{Lu}'’,;:.!?-]+\s+){0,6}[\p{Lu}'’-]*\p{Lu}[\p{Lu}'’,;:.!?-]*)(?=\s+(\p{Lu}?)\p{Ll})/u;
/** No opening is longer. */
const LONGEST = 200;

/** Gives the words that open chapters and scenes in capitals their ordinary letters back. */
export function withPlainOpenings(paras: readonly ImportParagraph[]): ImportParagraph[] {
  const names = namesIn(paras);
  return paras.map((para, at) => {
    const above = paras[at - 1];
    const opens = para.pageBreakBefore || (above && (above.level !== null || above.scene || above.center));
    const [first, ...rest] = para.runs;
    if (para.level !== null || !first?.text || !opens) return para;
    const [whole = '', quote = '', words = '', capital] = OPENING.exec(first.text.slice(0, LONGEST)) ?? [];
    // One word before a name can be part of it, as in "HMS Beagle".
    if (!/\p{Lu}{2}/u.test(words) || (capital && !/\s/.test(words))) return para;
    const text = quote + plainWords(words, names) + first.text.slice(whole.length);
    return { ...para, runs: [{ ...first, text }, ...rest] };
  });
}

/** The words that the text has in capitals inside its sentences, and more often so than in small letters. */
function namesIn(paras: readonly ImportParagraph[]): ReadonlySet<string> {
  const counts = new Map<string, number>();
  const count = (word: string, by: number) => counts.set(word, (counts.get(word) ?? 0) + by);
  for (const { text } of paras) for (const name of text.match(NAMES) ?? []) count(name.toLowerCase(), 1);
  for (const { text } of paras)
    for (const word of text.match(/(?<!\p{L})\p{Ll}+/gu) ?? []) if (counts.has(word)) count(word, -1);
  return new Set([...counts].flatMap(([name, more]) => (more > 0 ? name : [])));
}

function plainWords(words: string, names: ReadonlySet<string>): string {
  let opensSentence = true;
  return words.replace(/\S+/g, (word) => {
    const lower = word.toLowerCase();
    const bare = lower.replace(/['’]s(?=\P{L}*$)/u, '').replace(/^\P{L}+|\P{L}+$/gu, '');
    const keepsCapital = opensSentence || /^I(?:['’]|\P{L}*$)/u.test(word) || names.has(bare);
    opensSentence = /[.!?]$/.test(word);
    return keepsCapital ? word.charAt(0) + lower.slice(1) : lower;
  });
}
