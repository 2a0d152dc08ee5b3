import { countRefs } from '../../shared/book/markdown/index.ts';
import { referencePlan } from '../../shared/book/references/index.ts';
import type { Manifest } from '../../shared/book/types.ts';

/** How many notes and citations an export leaves out since they are off for the book; undefined when nothing is missing. */
export function leftOutReferences(
  { references }: Pick<Manifest, 'references'>,
  texts: Readonly<Record<string, string>>,
): { notes: number; citations: number } | undefined {
  const plan = referencePlan(references);
  if (plan.notes.on && plan.citations.on) return undefined;
  const left = { notes: 0, citations: 0 };
  for (const text of Object.values(texts)) {
    const { notes, citations, noteCitations } = countRefs(text);
    if (!plan.notes.on) left.notes += notes;
    if (!plan.citations.on) left.citations += citations + (plan.notes.on ? noteCitations : 0);
  }
  return left.notes + left.citations > 0 ? left : undefined;
}
