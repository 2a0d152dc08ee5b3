import { closedHeading, isEstablished, PROFILES, parseEntry } from '../entry.ts';
import type { CastSummary } from '../types.ts';
import { groupCast } from './groups.ts';
import { PERSONALITY_SECTION } from './person.ts';
import type { NotesTexts } from './read.ts';

type SheetEntry = Pick<CastSummary, 'id' | 'name' | 'group' | 'importance'> & { text: string };

export interface SheetCast {
  name: string;
  characters: SheetEntry[];
  notes: Partial<NotesTexts>;
}

/** A text inside the sheet. Its own headings go down to a level that starts no group and no person. */
const inside = (text: string) => text.trim().replace(/^##?(?=[ \t])/gm, '###');

/** One person as blocks of the sheet; a file that is no proper entry goes in whole. */
function personBlocks(character: SheetEntry): string[] {
  const { hasHeader, header, sections } = parseEntry(character.text);
  if (!hasHeader) return [`## ${closedHeading(character.name)}`, inside(character.text)];
  const aliases = header.get('aliases');
  const names = [header.get('name') || character.name, ...(Array.isArray(aliases) ? aliases : [])];
  const unnamed = header.get('unnamed') === 'true' ? ' (unnamed)' : '';
  const profiles = PROFILES.flatMap(({ id, label }) => {
    const value = header.get(id);
    return typeof value === 'string' && isEstablished(value) ? [`**${label}.** ${value}.`] : [];
  });
  const hasPersonality = sections.some(({ heading }) => heading === PERSONALITY_SECTION);
  return [
    `## ${closedHeading(names.join(' — ') + unnamed)}`,
    ...(profiles.length && !hasPersonality ? [profiles.join(' ')] : []),
    ...sections
      .filter(({ body }) => isEstablished(body))
      .map(({ heading, body }) => (heading === PERSONALITY_SECTION ? inside(body) : `**${heading}.** ${inside(body)}`)),
  ];
}

/** A whole cast as one Markdown text that a person can read and write by hand. */
export function writeSheet({ name, characters, notes }: SheetCast): string {
  const page = (id: keyof NotesTexts, ...heading: string[]) => {
    const text = inside(notes[id] ?? '');
    return text ? [...heading, text] : [];
  };
  const blocks = [
    `# ${name}: Character Sheets`,
    ...page('rulings'),
    ...page('pov', '# POV'),
    ...groupCast(characters).flatMap(({ group, characters: members }) => [
      `# ${closedHeading(group || 'OTHERS')}`,
      ...members.flatMap(personBlocks),
    ]),
    ...page('open-questions', '# OPEN QUESTIONS'),
  ];
  return `${blocks.join('\n\n').trimEnd()}\n`;
}
