import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';
import { printedLength } from './ownPages.ts';

/**
 * The paragraphs with the empty ones before them that are the writer's own. In some manuscripts one stands between any two
 * paragraphs: what more than half of them have is the manuscript's spacing. Between stanzas it is none, and this program's
 * exports have none either.
 */
export function withoutSpacing(paragraphs: readonly ImportParagraph[]): readonly ImportParagraph[] {
  const counts = new Map<number, number>();
  for (const { emptyBefore, runs } of paragraphs)
    if (!runs.some(({ br }) => br)) counts.set(emptyBefore, (counts.get(emptyBefore) ?? 0) + 1);
  const spacing = [...counts].find(([, often]) => often > paragraphs.length / 2)?.[0];
  if (!spacing || printedLength(paragraphs)) return paragraphs;
  return paragraphs.map((para) => ({ ...para, emptyBefore: Math.max(0, para.emptyBefore - spacing) }));
}
