import { NOT_ESTABLISHED } from '../entry.ts';
import type { Importance } from '../types.ts';
import { isSeries, type PromptContext } from './context.ts';
import { formatText, rulesText } from './format.ts';

// A run through the writer's own key reads the chapters one by one and takes notes, then writes each entry from these.

/** What a note on a person can be about. */
export const NOTE_FIELDS = [
  'Physical description',
  'Primary role',
  'Core motivation',
  'Background',
  'Quirks',
  'Dialogue style',
  'Relationships',
  'Secrets',
  'Events',
];

const READ_SYSTEM = [
  "You read a single chapter of a novel and note each person in it for the writer's character database.",
  'Reply with JSON and nothing else, without words around it and without code fences, in exactly this shape:',
  '{"people":[{"name":string,"aliases":[string],"unnamed":boolean,"facts":[{"field":string,"text":string}]}],"pov":string,"unclear":[string]}',
  'Rules:',
  '- Only this chapter counts. Do not guess, and add nothing because it would be usual.',
  '- A person is anyone who is present, speaks, acts or matters in the chapter. Leave out names that are only mentioned in passing.',
  '- "name": for someone already known, exactly the name you are given; otherwise the fullest name that the chapter uses. "aliases": the other names that the chapter uses for that person.',
  '- "unnamed" is true for someone whom the chapter never names. Their "name" is then how the chapter refers to them, such as "The dock boy".',
  `- "facts" are short and specific. Each "field" is one of: ${NOTE_FIELDS.join(', ')}. Events: what the person does or undergoes in this chapter. Dialogue style: their way of speaking, with a short exact quote where it helps. Relationships: name the other person. Secrets: what the person hides from the others.`,
  '- "pov" is the name of the point-of-view character, or "" when there is none or more than one.',
  '- "unclear" lists, in one short sentence each, what the chapter leaves unclear or seems to contradict about its people. It is usually empty.',
].join('\n');

export interface Prompt {
  system: string;
  user: string;
}

export interface ChapterToRead {
  /** The book's title. */
  book: string;
  heading: string;
  text: string;
  known?: { name: string; aliases: string[] }[];
}

/** Asks who is in one chapter and what it shows of them. */
export function readPrompt({ book, heading, text, known = [] }: ChapterToRead): Prompt {
  const people = known.map(({ name, aliases }) => `- ${name}${aliases.length ? ` (also: ${aliases.join(', ')})` : ''}`);
  const user = [
    `Book: ${book}. Chapter: ${heading}.`,
    '',
    ...(people.length ? ['People already known:', ...people] : ['No people are known yet.']),
    '',
    '<chapter>',
    text,
    '</chapter>',
  ];
  return { system: READ_SYSTEM, user: user.join('\n') };
}

/** One person whose entry is to be written. */
export interface EntryJob {
  id: string;
  name: string;
  aliases: string[];
  unnamed: boolean;
  importance: Importance;
  notes: { where: string; field: string; text: string }[];
  /** The chapters that are told from the person's point of view. */
  pov: string[];
  /** The person has an entry in a series already: only the sections of books are wanted. */
  existing: boolean;
}

/** Asks for one entry, from notes alone; `retry` is an answer that did not match the format. */
export function writePrompt(ctx: PromptContext, job: EntryJob, retry?: { text: string; faults: string[] }): Prompt {
  const { id, name, aliases, unnamed, importance, notes, pov, existing } = job;
  const system = [
    "You write one entry of a novelist's character database, from notes that were taken while reading the manuscript.",
    'Follow the format exactly. Reply with the entry alone, beginning with its "---" line, without code fences or comments.',
    '',
    '## Rules',
    '',
    rulesText(ctx),
    '',
    formatText(ctx, { api: true }),
  ];
  const user = [
    `Write the entry for ${name}. Use exactly this id, name and importance${unnamed ? ', and unnamed: true' : ''}:`,
    '',
    `id: ${id}`,
    `name: ${name}`,
    `importance: ${importance}`,
    ...(aliases.length ? [`Other names in the notes: ${aliases.join(', ')}`] : []),
    '',
    existing
      ? `This person has an entry from an earlier book. Write \`${NOT_ESTABLISHED}\` in every core section, and put everything from the notes into the "## In <title>" section of the book that each note comes from: only those sections are added to the writer's entry.`
      : "Write every section from these notes alone. Draw the Portrait likeness from what they say of the person's looks.",
    '',
    `Notes, in reading order (${isSeries(ctx) ? 'book, chapter' : 'chapter'}):`,
    ...notes.map(({ where, field, text }) => `- ${where} ${field}: ${text}`),
    ...(pov.length ? ['', `Point of view in: ${pov.join(', ')}`] : []),
  ];
  const again = retry && [
    '',
    'Your previous answer did not match the format:',
    ...retry.faults.map((fault) => `- ${fault}`),
    '',
    'Write the whole entry again, corrected.',
    '',
    '<previous_answer>',
    retry.text,
    '</previous_answer>',
  ];
  return { system: system.join('\n'), user: [...user, ...(again ?? [])].join('\n').replace(/\n{3,}/g, '\n\n') };
}
