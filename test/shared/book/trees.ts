import type { BodyEntry, ChapterEntry, PartEntry, Structure } from '../../../src/shared/book/types.ts';

/** An entry's id, which is its title too unless "id=title" gives another. */
const named = (name: string): { id: string; title: string } => {
  const [id = '', title = id] = name.split('=');
  return { id, title };
};

/** A "-" before its name leaves a chapter without a number. */
export const chapter = (name: string): ChapterEntry => {
  const { id, title } = named(name.replace(/^-/, ''));
  const unnumbered = name.startsWith('-') && { unnumbered: true as const };
  return { type: 'chapter', id, title, file: `chapters/${id}.md`, ...unnumbered };
};

const part = (name: string, chapters: string, independent: boolean): PartEntry => ({
  type: 'part',
  ...named(name),
  numbering: independent ? 'independent' : 'global',
  chapters: words(chapters).map(chapter),
});

const words = (text: string): string[] => text.split(' ').filter(Boolean);

/** Reads "front | a P(b c) -d Q!(e) | back": parts in capitals, "!" for a part that numbers its own chapters. */
export function tree(text: string): Structure {
  const [front = '', body = '', back = ''] = text.split('|');
  const entries = [...body.matchAll(/([\w=]+)(!?)\(([^)]*)\)|\S+/g)];
  return {
    front: words(front).map(chapter),
    body: entries.map(
      ([name, id, own, chapters]): BodyEntry => (id ? part(id, chapters ?? '', own === '!') : chapter(name)),
    ),
    back: words(back).map(chapter),
  };
}

/** A tree in the same notation. */
export function drawn({ front, body, back }: Structure): string {
  const draw = (entries: BodyEntry[]): string =>
    entries
      .map((entry) => {
        const name = entry.title === entry.id ? entry.id : `${entry.id}=${entry.title}`;
        if (entry.type === 'part') return `${name}(${draw(entry.chapters)})`;
        return entry.unnumbered ? `-${name}` : name;
      })
      .join(' ');
  return [front, body, back].map(draw).join(' | ').trim();
}
