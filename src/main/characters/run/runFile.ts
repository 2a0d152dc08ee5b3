import { join } from 'node:path';
import { idForFileName } from '../../../shared/book/record.ts';
import { isRecord, isText, isTexts, recordOf, textOf } from '../../../shared/book/values.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import { takingTurns } from '../../../shared/inTurn.ts';
import { makeFolder, readWhole, removeFile } from '../../disk.ts';
import { sha1 } from '../../sha1.ts';
import { writeFileAtomic } from '../../textFile/index.ts';

const RUN_VERSION = 1;

/** A person as one chapter shows them. */
export interface PersonNote {
  name: string;
  aliases: string[];
  unnamed: boolean;
  facts: { field: string; text: string }[];
}

export interface ChapterNotes {
  people: PersonNote[];
  /** Whose point of view the chapter is told from; empty for nobody's. */
  pov: string;
  unclear: string[];
}

export interface ChapterRecord extends ChapterNotes {
  /** Of the chapter's text when it was read. */
  hash: string;
  book: string;
  /** Why the chapter was not read. */
  skipped?: string;
}

export interface EntryRecord {
  /** Of the notes that the entry was written from. */
  hash: string;
  name: string;
  text: string;
  failed?: true;
  errors?: string[];
}

/** All that the runs for one cast have paid for. It outlives them, so that none asks for anything twice. */
export interface Run {
  chapters: Map<string, ChapterRecord>;
  entries: Map<string, EntryRecord>;
  provider: string;
  model: string;
  /** The books of the last run, in reading order. */
  books: string[];
}

export const emptyRun = (): Run => ({ chapters: new Map(), entries: new Map(), provider: '', model: '', books: [] });

// What another program has damaged is asked for again. The rest stays to the letter: its hash tells that it is paid for.

const isRead = (record: unknown): boolean =>
  isRecord(record) &&
  [record.hash, record.book, record.pov].every(isText) &&
  isTexts(record.unclear) &&
  Array.isArray(record.people) &&
  record.people.every(isPerson);

const isPerson = (person: unknown): boolean =>
  isRecord(person) &&
  isText(person.name) &&
  typeof person.unnamed === 'boolean' &&
  isTexts(person.aliases) &&
  Array.isArray(person.facts) &&
  person.facts.every((fact) => isRecord(fact) && isText(fact.field) && isText(fact.text));

const isWritten = (record: unknown): boolean =>
  isRecord(record) &&
  [record.hash, record.name, record.text].every(isText) &&
  (record.errors === undefined || isTexts(record.errors));

/** The file of one cast's runs. Saves go one after the other, each with the run as it was when it was asked for. */
export class RunFile {
  readonly #folder: string;
  readonly #scope: SetScope;
  readonly #inTurn = takingTurns();

  constructor(folder: string, scope: SetScope) {
    this.#folder = folder;
    this.#scope = scope;
  }

  get path(): string {
    const { kind, id } = this.#scope;
    const name = `${kind === 'series' ? 'series' : 'book'}-${idForFileName(String(id), sha1)}`;
    return join(this.#folder, `${name}.json`);
  }

  /** The run so far; null for none, or for a file that cannot be used. */
  async load(): Promise<Run | null> {
    try {
      const raw = recordOf(JSON.parse(await readWhole(this.path, 'utf8')));
      const { version, chapters, entries, books } = raw;
      if (version !== RUN_VERSION || !isRecord(chapters) || !isRecord(entries) || !Array.isArray(books)) return null;
      return {
        chapters: new Map(
          Object.entries(chapters).filter((entry): entry is [string, ChapterRecord] => isRead(entry[1])),
        ),
        entries: new Map(
          Object.entries(entries).filter((entry): entry is [string, EntryRecord] => isWritten(entry[1])),
        ),
        provider: textOf(raw.provider),
        model: textOf(raw.model),
        books: books.filter(isText),
      };
    } catch {
      return null;
    }
  }

  save({ chapters, entries, ...run }: Run): Promise<void> {
    const text = JSON.stringify({
      version: RUN_VERSION,
      scope: this.#scope,
      chapters: Object.fromEntries(chapters),
      entries: Object.fromEntries(entries),
      ...run,
      updated: new Date().toISOString(),
    });
    return this.#inTurn(async () => {
      await makeFolder(this.#folder);
      await writeFileAtomic(this.path, text);
    });
  }

  discard(): Promise<void> {
    return removeFile(this.path);
  }
}
