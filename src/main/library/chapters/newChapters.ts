import { normalizeMd } from '../../../shared/book/markdown/index.ts';
import { newId } from '../../../shared/book/record.ts';
import type { BodyEntry, ChapterEntry, Manifest } from '../../../shared/book/types.ts';
import type { ChapterSpec, StructureSpec } from '../../../shared/library/types.ts';
import { uniqueFile } from '../names.ts';

/**
 * Adds a new chapter tree to a record. Gives each chapter's file with its text, for the caller to write after the
 * record: a folder never holds chapters that no record lists.
 */
export function fillStructure(
  m: Pick<Manifest, 'front' | 'body' | 'back'>,
  { front = [], body = [], back = [] }: StructureSpec,
): [file: string, text: string][] {
  const taken = new Set<string>();
  const texts: [string, string][] = [];
  const chapter = ({ title, md, unnumbered }: ChapterSpec): ChapterEntry => {
    const named = { id: newId(), title: title || '' };
    const file = uniqueFile(named, taken);
    texts.push([file, normalizeMd(md ?? '')]);
    return { type: 'chapter', ...named, file, ...(unnumbered === true && { unnumbered }) };
  };
  m.front.push(...front.map(chapter));
  m.body.push(
    ...body.map((entry): BodyEntry => {
      if (entry.type !== 'part') return chapter(entry);
      const { title, numbering, chapters } = entry;
      return {
        type: 'part',
        id: newId(),
        title: title || '',
        numbering: numbering || 'global',
        chapters: chapters.map(chapter),
      };
    }),
  );
  m.back.push(...back.map(chapter));
  return texts;
}
