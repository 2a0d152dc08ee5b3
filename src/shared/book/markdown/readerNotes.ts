import { citationToMd } from '../citations.ts';
import type { CitationItem, Run } from '../types.ts';
import { withLineFeeds } from '../values.ts';
import { mdToBlocks } from './blocks.ts';

/** Numbers the notes for the reader of one chapter while it is written. */
export interface NoteCollector {
  /** The notes' Markdown, in the order of their markers. */
  readonly texts: readonly string[];
  /** Takes a note and answers its number: 1, 2, 3 … */
  add(text: string): number;
  /** The notes as the definitions that end the chapter. */
  toMd(): string;
}

export function noteCollector(): NoteCollector {
  const texts: string[] = [];
  return { texts, add: (text) => texts.push(text ?? ''), toMd: () => notesToMd(texts) };
}

/** The definitions of notes numbered from `first`, parted by blank lines. */
export const notesToMd = (texts: readonly string[], first = 1): string =>
  texts.map((text, at) => `[^${first + at}]:${indent(text)}`).join('\n\n');

function indent(text: string): string {
  const [first, ...further] = withLineFeeds(text).trim().split('\n');
  return [first && ` ${first}`, ...further.map((line) => (line.trim() ? `    ${line}` : ''))].join('\n');
}

/** A citation or a note in a chapter; `cites` are the citations inside the note. */
export type ChapterRef = { cite: CitationItem[] } | { note: string; cites: CitationItem[][] };

/** The notes and citations of a chapter in text order, from which they are numbered. */
export const chapterRefs = (source: string | null | undefined): ChapterRef[] =>
  refRuns(source).flatMap(({ cite, note }): ChapterRef[] => {
    if (cite) return [{ cite: cite.items }];
    return note ? [{ note: note.text, cites: noteCitations(note.text) }] : [];
  });

/** The citations inside one note's text. */
export const noteCitations = (text: string): CitationItem[][] =>
  refRuns(text).flatMap(({ cite }) => (cite ? [cite.items] : []));

/** Most chapters and notes hold no bracket at all: those are not parsed. */
const refRuns = (source: string | null | undefined): Run[] =>
  source?.includes('[') ? mdToBlocks(source, { refs: true }).flatMap(({ runs }) => runs) : [];

export interface RefCounts {
  notes: number;
  /** Citations outside notes. */
  citations: number;
  noteCitations: number;
}

export function countRefs(source: string | null | undefined): RefCounts {
  const counts = { notes: 0, citations: 0, noteCitations: 0 };
  for (const ref of chapterRefs(source)) {
    if ('note' in ref) {
      counts.notes++;
      counts.noteCitations += ref.cites.length;
    } else counts.citations++;
  }
  return counts;
}

/** One note's text as plain text, a line for each of its paragraphs. */
export const notePlainText = (source: string | null | undefined): string =>
  mdToBlocks(source, { refs: true })
    .map(({ runs }) => runs.map(runText).join('').trim())
    .filter(Boolean)
    .join('\n');

function runText({ text, br, cite }: Run): string {
  if (br) return ' ';
  return cite ? citationToMd(cite.items) : (text ?? '');
}
