import type { Source } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';

/** A source in one line, for lists and tooltips. */
export function sourceLine(source: Source): string {
  const { author, editor, director, issued } = source;
  const person = [author, editor, director].find((names) => Array.isArray(names) && names.length > 0)?.[0];
  const name = textOf(person?.literal || person?.family || person?.given);
  const year = textOf(issued?.['date-parts']?.[0]?.[0] ?? issued?.literal);
  const title = textOf(source.title || source['container-title']) || '(no title)';
  return `${name && `${name}, `}${title}${year && ` (${year})`}`;
}
