import type { PortraitInfo } from '../../shared/characters/answers.ts';
import { slugFor } from '../../shared/characters/entry.ts';
import type { SetScope } from '../../shared/characters/types.ts';

/** In pixels: the largest that is shown, on the finest displays. */
const HEIGHT = 1024;

/** Where the window gets a portrait from. A changed picture has a new address, and shows at once. */
export function portraitUrl({ kind, id }: SetScope, { file, at }: Pick<PortraitInfo, 'file' | 'at'>): string {
  const path = [kind, id, file].map(encodeURIComponent).join('/');
  return `charimg://set/${path}?height=${HEIGHT}${at ? `&v=${at}` : ''}`;
}

/** How a person looks in the book of that title, else at all. */
export const portraitFor = (portraits: readonly PortraitInfo[], title: string): PortraitInfo | undefined =>
  (title && portraits.find(({ book }) => book === slugFor(title))) || portraits.find(({ book }) => !book);

/** What stands in place of a portrait: "OL" for Oda Lanyon. */
export const initialsOf = (name: string): string =>
  (name.match(/[\p{L}\p{M}\p{N}]+/gu) ?? [])
    .filter((word) => !/^(?:the|of|and)$/i.test(word))
    .slice(0, 2)
    .map((word) => String.fromCodePoint(word.codePointAt(0)!))
    .join('')
    .toUpperCase();
