import type { BodyEntry, ChapterEntry, PartEntry, Structure } from '../../../src/shared/book/types.ts';

/** A chapter whose id is its title; a "-" before it leaves it without a number. */
export const chapter = (name: string): ChapterEntry => {
  const id = name.replace(/^-/, '');
  return { type: 'chapter', id, title: id, file: `chapters/${id}.md`, ...(id !== name && { unnumbered: true }) };
};

const part = (id: string, chapters: string, independent: boolean): PartEntry => ({
  type: 'part',
  id,
  title: id,
  numbering: independent ? 'independent' : 'global',
  chapters: words(chapters).map(chapter),
});

const words = (text: string): string[] => text.split(' ').filter(Boolean);

/** Reads "front | a P(b c) -d Q!(e) | back": parts in capitals, "!" for a part that numbers its own chapters. */
export function tree(text: string): Structure {
  const [front = '', body = '', back = ''] = text.split('|');
  const entries = [...body.matchAll(/(\w+)(!?)\(([^)]*)\)|\S+/g)];
  return {
    front: words(front).map(chapter),
    body: entries.map(
      ([name, id, own, chapters]): BodyEntry => (id ? part(id, chapters ?? '', own === '!') : chapter(name)),
    ),
    back: words(back).map(chapter),
  };
}

/** The ids of a tree in the same notation. */
export function drawn({ front, body, back }: Structure): string {
  const draw = (entries: BodyEntry[]): string =>
    entries.map((entry) => (entry.type === 'part' ? `${entry.id}(${draw(entry.chapters)})` : entry.id)).join(' ');
  return [front, body, back].map(draw).join(' | ').trim();
}
