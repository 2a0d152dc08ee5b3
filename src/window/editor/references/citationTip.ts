import { LOCATORS, parseLocator } from '../../../shared/book/citations.ts';
import type { CitationItem, Source } from '../../../shared/book/types.ts';
import { sourceLine } from '../../references/sourceLine.ts';

/** What a citation names, a line for each source. */
export const citationTip = (items: readonly CitationItem[], sources: readonly Source[]): string =>
  items
    .map(({ key, suffix }) => {
      const source = sources.find(({ id }) => id === key);
      if (!source) return `Not in the book’s sources: ${key}`;
      const { volume, label, locator } = parseLocator(suffix);
      const { one } = LOCATORS.find(({ id }) => id === label) ?? LOCATORS[0];
      return `${sourceLine(source)}${volume && `, vol. ${volume}`}${locator && `, ${one} ${locator}`}`;
    })
    .join('\n');
