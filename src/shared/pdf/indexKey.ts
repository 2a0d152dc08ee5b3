/** A text with one form of quotes, dashes and spaces. */
export const normalizedText = (text: string): string =>
  text
    .replace(/[\u2018\u2019\u02bc]/g, "'")
    .replace(/[\u201c\u201d]/g, '"')
    .replace(/[\u2010-\u2014]/g, '-')
    .replace(/\s+/g, ' ');

/** What an index sorts its headings by. Headings with the same key are one entry. */
export const indexKey = (heading: string): string =>
  normalizedText(heading)
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/^(the|an?) /, '')
    .replace(/[^\p{L}\p{N} ]/gu, '')
    .trim();
