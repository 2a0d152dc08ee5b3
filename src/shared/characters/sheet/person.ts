import { withPlainApostrophes } from '../../book/values.ts';
import { CORE_SECTIONS, type EntrySection, NOT_ESTABLISHED, NOTES_SECTION, SECRETS_SECTION } from '../entry.ts';
import type { ProfileId } from '../types.ts';

/** Takes a sheet's profile paragraphs. */
export const PERSONALITY_SECTION = 'Personality';
/** Takes sheet text that has no field of its own. */
const OTHER_SECTION = 'Other notes';

/** The labels that fill a section of an entry. */
const FIELD_LABELS = new Map(
  [
    ['Physical description', 'physical description, physical appearance, appearance, looks, description'],
    ['Portrait likeness', 'portrait likeness'],
    ['Primary role', 'primary role, role'],
    ['Core motivation', 'core motivation, motivation, motivations, goal, goals'],
    ['Background', 'background, backstory, history'],
    ['Quirks', 'quirk, quirks'],
    ['Dialogue style', 'dialogue style, dialogue, voice, speech'],
    ['Relationships', 'relationship, relationships'],
    [SECRETS_SECTION, 'secret, secrets'],
    [NOTES_SECTION, 'note, notes'],
  ].flatMap(([section, labels]) => labels!.split(', ').map((label) => [label, section!] as const)),
);

const PROFILE_LABELS = new Map<string, ProfileId>([
  ['mbti', 'mbti'],
  ['enneagram', 'enneagram'],
  ['strengths', 'strengths'],
  ['cliftonstrengths', 'strengths'],
]);

export interface PersonHeading {
  name: string;
  aliases: string[];
  unnamed: boolean;
  secret: string;
}

/** Reads `Nell “Nellie” Ashby — the Captain (SECRET: she forged the map)`. */
export function parseHeading(heading: string): PersonHeading {
  let text = heading;
  const secret = /\(\s*SECRET:([^)]*)\)/i.exec(text);
  if (secret) text = text.replace(secret[0], () => '');
  const unnamed = /\(\s*unnamed\s*\)/i.exec(text);
  if (unnamed) text = text.replace(unnamed[0], () => '');
  const [first = '', ...others] = text
    .split(/\s[—–](?=\s)/)
    .map((part) => part.trim())
    .filter(Boolean);
  const quoted = /"([^"]*)"|“([^”]*)”/g;
  const nicknames = [...first.matchAll(quoted)].map((match) => (match[1] ?? match[2])!.trim());
  const name = first.replace(quoted, '').replaceAll('*', '').replace(/\s+/g, ' ').trim();
  const aliases = [...nicknames, ...others.map((part) => part.replaceAll('*', '').trim())].filter(Boolean);
  return {
    name: name || (aliases.shift() ?? ''), // a person known by a nickname alone
    aliases,
    unnamed: unnamed !== null,
    secret: (secret?.[1] ?? '').trim(),
  };
}

export const paragraphsOf = (text: string): string[] =>
  text
    .split(/\n(?:[ \t]*\n)+/)
    .map((paragraph) => paragraph.trim())
    .filter(Boolean);

/** A label, or a book's title as labels name it: without emphasis and the stop behind it, in lower case. */
const labelKey = (text: string) =>
  withPlainApostrophes(text)
    .replaceAll('*', '')
    .trim()
    .replace(/(?<![.:])[.:]+$/, '')
    .toLowerCase();

/** The bold label that opens a paragraph, and what follows it. */
function labelOf(paragraph: string): { label: string; rest: string } | undefined {
  const match = /^\*\*([\s\S]+?)\*\*(?=\s|$)/.exec(paragraph);
  if (!match) return undefined;
  return { label: labelKey(match[1]!), rest: paragraph.slice(match[0].length).trim() };
}

function readProfiles(paragraph: string): [ProfileId, string][] {
  return [...paragraph.matchAll(/\*\*(MBTI|Enneagram|CliftonStrengths|Strengths)[.:]*\*\*([^*]*)/gi)]
    .map(([, label, rest]): [ProfileId, string] => [
      PROFILE_LABELS.get(label!.toLowerCase())!,
      rest!
        .split(/\s[—–]\s|\.\s/)[0]!
        .trim()
        .replace(/\.$/, ''),
    ])
    .filter(([, value]) => value);
}

/** The book that a label names; an empty title for a label such as "In the war", which names none of the cast's. */
function bookOfLabel(label: string, books: string[]): string | undefined {
  const named = books.find((title) => labelKey(title) && label.includes(labelKey(title)));
  const number = /book\s+(\d+)/.exec(label)?.[1];
  return named ?? (number ? books[Number(number) - 1] : undefined) ?? (/^in\s/.test(label) ? '' : undefined);
}

export interface Person {
  sections: EntrySection[];
  profiles: Map<ProfileId, string>;
}

/** Sorts the paragraphs under a person's heading into the sections of an entry; no text is dropped. */
export function buildPerson(body: string, secret: string, books: string[]): Person {
  const texts = new Map<string, string>();
  const profiles = new Map<ProfileId, string>();
  let target = OTHER_SECTION;
  let book = '';
  const add = (section: string, text: string) => {
    if (text) texts.set(section, [texts.get(section), text].filter(Boolean).join('\n\n'));
  };
  const takeLabelled = (paragraph: string, label: string, rest: string) => {
    if (PROFILE_LABELS.has(label)) {
      for (const [profile, value] of readProfiles(paragraph)) profiles.set(profile, value);
      target = PERSONALITY_SECTION;
      return paragraph;
    }
    const field = FIELD_LABELS.get(label);
    if (field) {
      target = field;
      return rest;
    }
    if (label === 'other notes') {
      book = '';
      target = OTHER_SECTION;
      return rest;
    }
    if (/^with\s/.test(label)) {
      target = 'Relationships';
      return paragraph;
    }
    const named = bookOfLabel(label, books);
    book = named ?? book;
    target = book ? `In ${book}` : OTHER_SECTION;
    return named && label === `in ${labelKey(named)}` ? rest : paragraph;
  };

  add(SECRETS_SECTION, secret);
  for (const paragraph of paragraphsOf(body)) {
    const labelled = labelOf(paragraph);
    const text = labelled ? takeLabelled(paragraph, labelled.label, labelled.rest) : paragraph;
    add(target, text);
  }
  const order = [SECRETS_SECTION, ...books.map((title) => `In ${title}`), PERSONALITY_SECTION, OTHER_SECTION];
  return {
    profiles,
    sections: [
      ...CORE_SECTIONS.map((heading) => ({ heading, body: texts.get(heading) ?? NOT_ESTABLISHED })),
      ...[...new Set(order), NOTES_SECTION].flatMap((heading) => {
        const text = texts.get(heading);
        return text ? [{ heading, body: text }] : [];
      }),
    ],
  };
}
