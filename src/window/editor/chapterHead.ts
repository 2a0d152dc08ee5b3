import { findItem } from '../../shared/book/structure/index.ts';
import type { ChapterLabel, Structure } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import type { ChapterEditorProps } from './chapterEditorProps.ts';

/** What stands above a chapter's text, and what messages call it. */
export type ChapterHead = Required<Pick<ChapterEditorProps, 'kicker' | 'title' | 'titlePlaceholder' | 'chapterLabel'>>;

export type Labels = ReadonlyMap<string, ChapterLabel>;

/** The head of a chapter that is in the book, else undefined. */
export function chapterHead(book: Structure, labels: Labels, id: string): ChapterHead | undefined {
  const place = findItem(book, id);
  const label = labels.get(id);
  if (!place || !label) return undefined;
  const isNumbered = label.kind === 'chapter' && !label.unnumbered;
  const title = textOf(place.item.title);
  return {
    kicker: label.kind === 'chapter' ? bodyKicker(label, labels) : label.label,
    title,
    titlePlaceholder: isNumbered ? 'Chapter title (optional)' : 'Title',
    chapterLabel: label.heading || title || 'the chapter',
  };
}

function bodyKicker({ label, partId }: ChapterLabel, labels: Labels): string {
  const part = partId && labels.get(partId)?.heading;
  return `${part ? `${part} · ` : ''}${label || 'Main text, not numbered'}`;
}
