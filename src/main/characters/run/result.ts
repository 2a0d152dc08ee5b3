import type { ReplyFile } from '../../../shared/characters/reply/index.ts';
import { nameOf } from '../../ai/client/index.ts';
import { currentRecord, type RunChapter } from './chapters.ts';
import type { ChapterRecord, Run } from './runFile.ts';

/** A notes page with each book's lines under its title. */
function notesPage(run: Run, chapters: RunChapter[], linesOf: (record: ChapterRecord) => string[]): string {
  const books = new Map<string, string[]>();
  for (const chapter of chapters) {
    const record = currentRecord(run, chapter);
    const lines = record ? linesOf(record).map((line) => `- ${chapter.heading}: ${line}`) : [];
    if (lines.length) books.set(chapter.book, [...(books.get(chapter.book) ?? []), ...lines]);
  }
  return [...books].map(([title, lines]) => `## ${title}\n\n${lines.join('\n')}`).join('\n\n');
}

/** What a run has made, in the form in which a chat AI gives a cast back. */
export function resultOf(run: Run, chapters: RunChapter[]): { files: ReplyFile[]; from: string } {
  const pages = {
    'notes/pov.md': notesPage(run, chapters, ({ pov }) => (pov ? [pov] : [])),
    'notes/open-questions.md': notesPage(run, chapters, ({ unclear }) => unclear),
  };
  return {
    files: [
      ...[...run.entries].map(([id, { text, failed, errors = [] }]) => ({
        path: `characters/${id}.md`,
        text,
        ...(failed && { failed: errors }),
      })),
      ...Object.entries(pages).flatMap(([path, text]) => (text ? [{ path, text }] : [])),
    ],
    from: [nameOf(run.provider), run.model].filter(Boolean).join(', '),
  };
}
