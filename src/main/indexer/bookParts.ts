import { countWords, mdToPlainText } from '../../shared/book/markdown/index.ts';
import { allChapters } from '../../shared/book/structure/index.ts';
import type { Manifest } from '../../shared/book/types.ts';

const MOST_WORDS = 9000;

/** A book's text in parts that a model takes at once. No paragraph is split; parts run on over the ends of chapters. */
export function chunkBook(manifest: Manifest, texts: Readonly<Record<string, string>>): string[] {
  const parts: string[] = [];
  let paragraphs: string[] = [];
  let words = 0;
  const close = () => {
    if (paragraphs.length) parts.push(paragraphs.join('\n\n'));
    paragraphs = [];
    words = 0;
  };
  for (const { chapter } of allChapters(manifest)) {
    for (const paragraph of mdToPlainText(texts[chapter.id]).split(/\n{2,}/)) {
      if (!paragraph.trim()) continue;
      const more = countWords(paragraph);
      if (words > 0 && words + more > MOST_WORDS) close();
      paragraphs.push(paragraph);
      words += more;
    }
  }
  close();
  return parts;
}
