import type { ReviewedSection } from '../../../shared/import/types.ts';
import type { ChapterSpec, PartSpec, StructureSpec } from '../../../shared/library/types.ts';

type NewChapter = Required<Pick<ChapterSpec, 'title' | 'md'>> & ChapterSpec;

/** The reviewed sections as the chapters of a book. */
export function sectionsToStructure(sections: readonly ReviewedSection[]): Required<StructureSpec> {
  const structure: Required<StructureSpec> = { front: [], body: [], back: [] };
  let part: PartSpec | undefined;
  /** The chapter that a merged section goes on. */
  let last: NewChapter | undefined;
  const add = (list: (ChapterSpec | PartSpec)[], title: string, md: string, isUnnumbered = false) => {
    last = { type: 'chapter', title, md, ...(isUnnumbered && { unnumbered: true }) };
    list.push(last);
  };
  /** Text right below a part's heading is a chapter of its own. */
  const openPart = ({ title, chapters }: PartSpec, md: string) =>
    add(chapters, title ? `${title} (opening)` : 'Part opening', md, true);

  for (const { kind, title, md, headingMd, numbering = 'global', noNumber } of sections) {
    if (kind === 'skip') continue;
    if (kind === 'part') {
      part = { type: 'part', title: title || '', numbering, chapters: [] };
      structure.body.push(part);
      last = undefined;
      if (md) openPart(part, md);
    } else if (kind === 'merge') {
      const text = [headingMd, md].filter(Boolean).join('\n\n');
      if (last) last.md = [last.md, text].filter(Boolean).join('\n\n');
      else if (part) openPart(part, text);
      else add(structure.body, title || 'Untitled', text);
    } else if (kind === 'front' || kind === 'back') add(structure[kind], title || 'Untitled', md);
    else add(part?.chapters ?? structure.body, title || '', md, noNumber === true);
  }
  return structure;
}
