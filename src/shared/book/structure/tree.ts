import type { BodyEntry, ChapterEntry, ChapterPlace, ItemLocation, PartEntry, Section, Structure } from '../types.ts';

export const SECTIONS: readonly Section[] = ['front', 'body', 'back'];

/** The chapters of a book in reading order, those of parts included. */
export function allChapters(m: Partial<Structure>): ChapterPlace[] {
  const outside = (section: Section) => (chapter: ChapterEntry) => ({ chapter, section, part: null });
  return [
    ...(m.front ?? []).map(outside('front')),
    ...(m.body ?? []).flatMap((entry): ChapterPlace[] =>
      entry.type === 'part'
        ? entry.chapters.map((chapter) => ({ chapter, section: 'body', part: entry }))
        : [outside('body')(entry)],
    ),
    ...(m.back ?? []).map(outside('back')),
  ];
}

export const allParts = (m: Partial<Structure>): PartEntry[] => (m.body ?? []).filter((entry) => entry.type === 'part');

/** Finds a chapter or part by its id: the first match in reading order, or null. */
export function findItem(m: Partial<Structure>, id: string): ItemLocation | null {
  for (const section of SECTIONS) {
    const container: BodyEntry[] = m[section] ?? [];
    for (const [index, item] of container.entries()) {
      if (item.id === id) return { item, section, container, index, part: null };
      if (item.type !== 'part') continue;
      const inside = item.chapters.findIndex((chapter) => chapter.id === id);
      const chapter = item.chapters[inside];
      if (chapter) return { item: chapter, section, container: item.chapters, index: inside, part: item };
    }
  }
  return null;
}
