import { newEntryText } from '../../../src/shared/characters/entry.ts';
import type { Importance } from '../../../src/shared/characters/types.ts';

/** An AI that knows a person by a capital letter and three small ones, and does as it is told. */
export function castAnswer({ system, user }: { system: string; user: string }): string {
  if (!system.includes('single chapter')) return entryFor(user);
  const chapter = user.slice(user.indexOf('<chapter>'));
  const names = [...new Set(chapter.match(/\b[A-Z][a-z]{3}\b/g))];
  const people = names.map((name) => ({ name, facts: [{ field: 'quirks', text: `${name} hums.` }] }));
  return `Here it is:\n\`\`\`json\n${JSON.stringify({ people, pov: names[0] ?? '', unclear: [] })}\n\`\`\``;
}

function entryFor(user: string): string {
  const field = (key: string) => new RegExp(`^${key}: (.*)$`, 'm').exec(user)?.[1] ?? '';
  const name = field('name');
  const text = newEntryText({ id: field('id'), name, importance: field('importance') as Importance });
  return text.replace('## Quirks\n\nNot established', `## Quirks\n\n${name} hums.`);
}

/** What a question was about: a chapter's heading or a person's name. */
export const subjectOf = ({ user }: { user: string }): string =>
  /Chapter: (.*)\.$/m.exec(user)?.[1] ?? /entry for (.*)\. Use/.exec(user)?.[1] ?? user;

/** A novel of nine chapters, in each of which somebody new turns up beside Anna. */
export const NAMES = ['Bert', 'Cleo', 'Dora', 'Emil', 'Finn', 'Gwen', 'Hugo', 'Iris', 'Jack'];
export const nineChapters = (folder: string, id: string): Record<string, string | object> => ({
  [`${folder}/book.json`]: {
    id,
    title: folder,
    front: [],
    body: NAMES.map((_, at) => ({ id: `c${at + 1}`, type: 'chapter', title: '', file: `c${at + 1}.md` })),
    back: [],
  },
  ...Object.fromEntries(NAMES.map((name, at) => [`${folder}/c${at + 1}.md`, `then Anna met ${name} at sea.\n`])),
});
