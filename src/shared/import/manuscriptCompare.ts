/** What a manuscript and a book are compared by, before the one takes the place of the other. */
export interface ManuscriptFacts {
  words: number;
  chapters: number;
  title: string;
  author: string;
}

export type ManuscriptWarning = {
  [Kind in keyof ManuscriptFacts]: { kind: Kind; cur: ManuscriptFacts[Kind]; next: ManuscriptFacts[Kind] };
}[keyof ManuscriptFacts];

/** From which share of the book's words or chapters on a difference looks like another book. */
const WORDS = 0.3;
const CHAPTERS = 0.2;
const CHAPTERS_MIN = 3;

const plain = (text: string): string =>
  text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();

const isOther = (current: string, next: string): boolean => {
  const [a, b] = [plain(current), plain(next)];
  return a !== '' && b !== '' && a !== b;
};

/** The differences that make a new manuscript look like that of another book. */
export function manuscriptWarnings(current: ManuscriptFacts, next: ManuscriptFacts): ManuscriptWarning[] {
  const words = Math.abs(next.words - current.words);
  const chapters = Math.abs(next.chapters - current.chapters);
  const found: (ManuscriptWarning | false)[] = [
    current.words > 0 && words > WORDS * current.words && { kind: 'words', cur: current.words, next: next.words },
    chapters >= CHAPTERS_MIN &&
      chapters > CHAPTERS * current.chapters && { kind: 'chapters', cur: current.chapters, next: next.chapters },
    isOther(current.title, next.title) && { kind: 'title', cur: current.title, next: next.title },
    isOther(current.author, next.author) && { kind: 'author', cur: current.author, next: next.author },
  ];
  return found.filter((warning) => warning !== false);
}
