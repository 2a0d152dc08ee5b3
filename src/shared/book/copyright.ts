import { MARROWLEAF_WEBSITE } from '../brand.ts';
import type { Choice, ContributorEntry, IsbnEntry, Manifest } from './types.ts';
import { inWords, isSet, setText, textOf } from './values.ts';

export { MARROWLEAF_WEBSITE };

/** What the copyright page reads of a book's record, or of the form that edits it. */
export type CopyrightDetails = Partial<
  Pick<
    Manifest,
    | 'title'
    | 'subtitle'
    | 'author'
    | 'publisher'
    | 'isbns'
    | 'lccn'
    | 'edition'
    | 'contributors'
    | 'copyrightYear'
    | 'copyrightMisc'
    | 'copyrightShowTitle'
    | 'copyrightShowSubtitle'
    | 'copyrightShowEdition'
    | 'copyrightShowLine'
    | 'copyrightHolderCustom'
    | 'rightsStatement'
    | 'fictionStatement'
    | 'marrowleafStatement'
  > & { copyrightHolder: string }
>;

/** A line of the copyright page. `para` marks text that may wrap over several lines. */
export type CopyrightBlock =
  { text: string; italic?: true; bold?: true; para?: true; blank?: undefined } | { blank: true; text?: undefined };

export const DEFAULT_RIGHTS_STATEMENT = 'All rights reserved.';
export const DEFAULT_FICTION_STATEMENT =
  'This is a work of fiction. Names, characters, places, and incidents either are the product of the author’s imagination or are used fictitiously. Any resemblance to actual persons, living or dead, events, or locales is entirely coincidental.';
export const MARROWLEAF_STATEMENT = 'Created and Typeset with Marrowleaf';

/** Whom the copyright line names. */
export const COPYRIGHT_HOLDERS: readonly (Choice & { readonly id: Manifest['copyrightHolder'] })[] = [
  { id: 'author', label: 'Author and co-authors' },
  { id: 'authorOnly', label: 'Author only' },
  { id: 'publisher', label: 'Publisher' },
  { id: 'custom', label: 'Someone else…' },
];

export const ISBN_TYPES: readonly Choice[] = [
  { id: '', label: '(no type)' },
  { id: 'hardcover', label: 'Hardcover' },
  { id: 'paperback', label: 'Paperback' },
  { id: 'trade-paperback', label: 'Trade paperback' },
  { id: 'mass-market', label: 'Mass-market paperback' },
  { id: 'ebook', label: 'eBook' },
  { id: 'epub', label: 'EPUB' },
  { id: 'kindle', label: 'Kindle' },
  { id: 'pdf', label: 'PDF' },
  { id: 'audiobook', label: 'Audiobook' },
  { id: 'large-print', label: 'Large print' },
  { id: 'library-binding', label: 'Library binding' },
  { id: 'custom', label: 'Other…' },
];

/** What a contributor did. `credit` opens the line that names them; a co-author is named with the author instead. */
export const CONTRIBUTOR_ROLES: readonly (Choice & { readonly credit?: string })[] = [
  { id: 'coauthor', label: 'Co-author' },
  { id: 'editor', label: 'Editor', credit: 'Edited by' },
  { id: 'illustrator', label: 'Illustrator', credit: 'Illustrations by' },
  { id: 'cover', label: 'Cover designer', credit: 'Cover design by' },
  { id: 'translator', label: 'Translator', credit: 'Translated by' },
  { id: 'narrator', label: 'Narrator', credit: 'Narrated by' },
  { id: 'contributor', label: 'Contributor', credit: 'Contributions by' },
  { id: 'custom', label: 'Other role…' },
];

const trimmed = (value: unknown): string => textOf(value).trim();
/** A text as it is stored, or the empty text when it is blank. */
const unlessBlank = (value: unknown): string => (trimmed(value) ? setText(value) : '');

export const activeContributors = (m: CopyrightDetails): ContributorEntry[] =>
  (m.contributors ?? []).filter((row) => trimmed(row?.name));

export const activeIsbns = (m: CopyrightDetails): IsbnEntry[] => (m.isbns ?? []).filter((row) => trimmed(row?.value));

const authorNames = (m: CopyrightDetails): string[] =>
  [m.author, ...activeContributors(m).flatMap(({ role, name }) => (role === 'coauthor' ? [name] : []))]
    .map(trimmed)
    .filter(Boolean);

/** The author and the co-authors, as title pages, running heads and document properties name them. */
export const authorLine = (m: CopyrightDetails): string => inWords(authorNames(m));

/** The name on the copyright line; possibly empty. */
export function copyrightHolder(m: CopyrightDetails): string {
  const named = { authorOnly: m.author, publisher: m.publisher, custom: m.copyrightHolderCustom };
  const holder = m.copyrightHolder ?? '';
  return (Object.hasOwn(named, holder) && trimmed(named[holder as keyof typeof named])) || authorLine(m);
}

/** The rights statement as printed, or the empty text. */
const rightsText = ({ rightsStatement }: CopyrightDetails): string =>
  rightsStatement?.enabled === false ? '' : trimmed(rightsStatement?.text) || DEFAULT_RIGHTS_STATEMENT;

/** The "work of fiction" statement as printed, or the empty text. */
export const fictionText = ({ fictionStatement }: CopyrightDetails): string =>
  isSet(fictionStatement?.enabled) ? trimmed(fictionStatement?.text) || DEFAULT_FICTION_STATEMENT : '';

const showsMarrowleafStatement = ({ marrowleafStatement }: CopyrightDetails): boolean => marrowleafStatement !== false;

/** The type of an ISBN as printed after it, or the empty text. */
export function isbnTypeLabel(isbn?: Partial<IsbnEntry> | null): string {
  if (!isbn?.type) return '';
  if (isbn.type === 'custom') return trimmed(isbn.custom);
  return ISBN_TYPES.find(({ id }) => id === isbn.type)?.label.toLowerCase() ?? isbn.type;
}

/** The line that prints an ISBN, or the empty text. */
export function isbnLine(isbn?: Partial<IsbnEntry> | null): string {
  const value = trimmed(isbn?.value);
  const type = isbnTypeLabel(isbn);
  if (!value) return '';
  return type ? `ISBN ${value} (${type})` : `ISBN: ${value}`;
}

/** One line for each role, in the order in which the roles first come up. Co-authors are credited as authors. */
export function contributorCredits(m: CopyrightDetails): string[] {
  const namesByCredit = new Map<string, string[]>();
  for (const { role, custom, name } of activeContributors(m)) {
    if (role === 'coauthor') continue;
    const credit = CONTRIBUTOR_ROLES.find(({ id }) => id === role)?.credit ?? `${trimmed(custom) || 'Contributor'}:`;
    namesByCredit.set(credit, [...(namesByCredit.get(credit) ?? []), name.trim()]);
  }
  return Array.from(namesByCredit, ([credit, names]) => `${credit} ${inWords(names)}`);
}

const currentYear = (): number => new Date().getFullYear();

function publishingLines(m: CopyrightDetails, withIsbns: boolean): string[] {
  const publisher = unlessBlank(m.publisher);
  const edition = m.copyrightShowEdition === false ? '' : unlessBlank(m.edition);
  const lccn = unlessBlank(m.lccn);
  return [
    ...contributorCredits(m),
    publisher && `Published by ${publisher}`,
    /edition|printing/i.test(edition) ? edition : edition && `Edition: ${edition}`,
    ...(withIsbns ? activeIsbns(m).map(isbnLine) : []),
    lccn && `Library of Congress Control Number: ${lccn}`,
  ].filter(Boolean);
}

export interface CopyrightOptions {
  /** The control number of this export; empty for none. */
  pcn?: string;
  draft?: boolean;
  isbns?: boolean;
}

/** The lines of the copyright page, top to bottom. */
export function copyrightBlocks(
  m: CopyrightDetails,
  { pcn = '', draft = false, isbns = true }: CopyrightOptions = {},
): CopyrightBlock[] {
  const blank: CopyrightBlock = { blank: true };
  const plain = (text: string): CopyrightBlock => ({ text });
  const italic = (text: string): CopyrightBlock => ({ text, italic: true });
  const paragraph = (text: string): CopyrightBlock => (text ? { text, para: true } : blank);
  const blocks: CopyrightBlock[] = [];
  const group = (lines: CopyrightBlock[]): void => {
    if (lines.length) blocks.push(blank, ...lines);
  };

  if (draft) blocks.push({ text: 'DRAFT', bold: true }, blank);
  if (m.copyrightShowTitle !== false) {
    blocks.push(italic(textOf(m.title)));
    const subtitle = trimmed(m.subtitle);
    if (subtitle && m.copyrightShowSubtitle !== false) blocks.push(italic(subtitle));
  }
  if (m.copyrightShowLine !== false) {
    const year = trimmed(m.copyrightYear) || currentYear();
    blocks.push(plain(`Copyright © ${year} ${copyrightHolder(m)}`.trimEnd()));
  }
  const rights = rightsText(m);
  if (rights) blocks.push(plain(rights));

  const fiction = fictionText(m);
  group(fiction ? [paragraph(fiction)] : []);
  group(publishingLines(m, isbns).map(plain));
  const misc = trimmed(m.copyrightMisc);
  group(misc ? misc.split(/\r\n?|\n/).map((line) => paragraph(line.trim())) : []);
  group(pcn ? [plain(`Publisher Control Number: ${pcn}`)] : []);
  group(showsMarrowleafStatement(m) ? [MARROWLEAF_STATEMENT, MARROWLEAF_WEBSITE].filter(Boolean).map(italic) : []);

  return blocks.filter((block, i) => !block.blank || (i > 0 && !blocks[i - 1]?.blank));
}

/** Whether a book has anything for a copyright page. */
export const hasCopyrightInfo = (m: CopyrightDetails): boolean =>
  [m.lccn, m.edition, m.publisher, m.author, m.copyrightMisc].some(trimmed) ||
  activeContributors(m).length > 0 ||
  activeIsbns(m).length > 0 ||
  fictionText(m) !== '' ||
  showsMarrowleafStatement(m);

/** What looks wrong about a Library of Congress Control Number, or the empty text. */
export function lccnWarning(text: unknown): string {
  const lccn = textOf(text).replace(/\s/g, '');
  if (!lccn) return '';
  const digits = lccn.replace(/^[a-z]{1,3}/i, '').replaceAll('-', '');
  if (!/^[0-9]+$/.test(digits)) return 'An LCCN has only digits, such as 2026912345.';
  if (digits.length === 8) return '';
  if (digits.length === 10) {
    const year = digits.slice(0, 4);
    return Number(year) >= 2001 && Number(year) <= currentYear() + 1
      ? ''
      : `An LCCN with 10 digits starts with the year it was assigned (2001 or later), not ${year}.`;
  }
  const count = `${digits.length} digit${digits.length === 1 ? '' : 's'}`;
  return `This LCCN has ${count}. An LCCN has 10: the year and a 6-digit number, such as 2026912345 (8 for one assigned before 2001).`;
}
