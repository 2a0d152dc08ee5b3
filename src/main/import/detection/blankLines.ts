import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';

/**
 * The paragraphs with the empty ones before them that are the writer's own. In some manuscripts one stands between any two
 * paragraphs: what more than half of them have is the manuscript's spacing.
 */
export function withoutSpacing(paragraphs: readonly ImportParagraph[]): readonly ImportParagraph[] {
  const counts = new Map<number, number>();
  for (const { emptyBefore = 0 } of paragraphs) counts.set(emptyBefore, (counts.get(emptyBefore) ?? 0) + 1);
  const spacing = [...counts].find(([, often]) => often > paragraphs.length / 2)?.[0];
  if (!spacing) return paragraphs;
  return paragraphs.map((para) => ({ ...para, emptyBefore: Math.max(0, (para.emptyBefore ?? 0) - spacing) }));
}
