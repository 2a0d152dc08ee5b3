import { mdWordCount } from '../../../shared/book/markdown/index.ts';
import { oneLine, shorten, textOf } from '../../../shared/book/values.ts';
import type { AiImportPerson, EntryChange } from '../../../shared/characters/answers.ts';
import { isValidId, serializeEntry, slugFor } from '../../../shared/characters/entry.ts';
import {
  joinEntry,
  newNotes,
  type ReplyFile,
  sortFiles,
  type TidiedEntry,
  tidyEntry,
} from '../../../shared/characters/reply/index.ts';
import { NOTES_PAGES } from '../../../shared/characters/set.ts';
import type { Profiles } from '../../../shared/characters/types.ts';
import { validateEntry } from '../../../shared/characters/validate.ts';
import { LibraryError } from '../../libraryError.ts';
import type { SetEntry } from '../casts.ts';
import type { NotesPageId } from '../notes.ts';
import { matcherOf } from './match.ts';
import { type AiImportSource, readReply } from './readReply.ts';

export interface PlannedPerson extends AiImportPerson {
  incoming: TidiedEntry;
  /** The whole entry of a new person. */
  text?: string;
}

export interface PlannedPage {
  id: NotesPageId;
  label: string;
  text: string;
}

/** What an AI's reply is compared with. */
export interface PresentCast {
  books: string[];
  profiles: Profiles;
  current: SetEntry[];
  /** The notes pages, for a reply that notes again what it has noted before. */
  onPages?: Record<NotesPageId, string> | undefined;
}

export interface ReadPlan {
  from: string;
  isUnfinished: boolean;
  ignored: string[];
  people: PlannedPerson[];
  pages: PlannedPage[];
}

const LONGEST_CHANGE = 280;
const LONGEST_DIFFERENCE = 3000;

/** A text on one line, as the review shows it. */
const excerpt = (text: string, length: number): string => shorten(oneLine(text), length);

const shown = ({ mine, ...change }: EntryChange): EntryChange => ({
  ...change,
  text: excerpt(change.text, change.kind === 'differs' ? LONGEST_DIFFERENCE : LONGEST_CHANGE),
  ...(mine !== undefined && { mine: excerpt(mine, LONGEST_DIFFERENCE) }),
});

/** Reads what an AI gave back, and finds what it would add to the cast. */
export async function readPlan(source: AiImportSource, cast: PresentCast): Promise<ReadPlan> {
  const { files, from, isUnfinished = false } = await readReply(source);
  const { entries, notes, ignored } = sortFiles(files);
  if (!entries.length && !notes.some(({ text }) => text.trim()))
    throw new LibraryError(
      'NOTHING',
      'No character entries were found. Each entry needs a line that names its file before it, such as "=== characters/<id>.md ===", or a header between two lines of --- at its top.',
    );
  const planner = new Planner(cast);
  const people = entries.map((file, at) => planner.plan(file, String(at)));
  const pages = NOTES_PAGES.map(({ id, label }): PlannedPage => {
    const texts = notes.filter(({ page }) => page === id).map(({ text }) => text.trim());
    const text = texts.filter(Boolean).join('\n\n');
    return { id, label, text: cast.onPages ? newNotes(cast.onPages[id], text) : text };
  }).filter(({ text }) => text);
  return { from, isUnfinished, ignored, people, pages };
}

/** Plans one entry after the other; no two new people get one id. */
class Planner {
  readonly #cast: PresentCast;
  readonly #match: ReturnType<typeof matcherOf>;
  readonly #taken: Set<string>;

  constructor(cast: PresentCast) {
    this.#cast = cast;
    this.#match = matcherOf(cast.current);
    this.#taken = new Set(cast.current.map(({ id }) => id.toLowerCase()));
  }

  plan({ path, text, failed }: ReplyFile, key: string): PlannedPerson {
    const { books, profiles } = this.#cast;
    const incoming = tidyEntry(text, { books, profiles });
    const { header } = incoming;
    const name = textOf(header.get('name')).trim() || textOf(header.get('id')) || path;
    const person = { key, name, group: textOf(header.get('group')), incoming };
    if (failed) return { ...person, kind: 'failed', errors: failed.map((message) => ({ message })) };
    const match = this.#match(incoming);
    if (!match || match.reason) {
      const { target, reason } = match ?? {};
      const maybe = target && reason && { targetId: target.id, targetName: target.name, reason };
      return { ...person, ...this.#newPerson(incoming), ...(maybe && { maybe }) };
    }
    const { id: targetId, name: targetName, text: ownText } = match.target;
    const { changes } = joinEntry(ownText, incoming, { books });
    const isUpdate = changes.some(({ applied, kind }) => applied || kind === 'differs');
    return { ...person, kind: isUpdate ? 'update' : 'same', targetId, targetName, changes: changes.map(shown) };
  }

  #newPerson(incoming: TidiedEntry) {
    const { books, profiles } = this.#cast;
    const written = incoming.header.get('id');
    const id =
      isValidId(written) && !this.#taken.has(written)
        ? written
        : slugFor(textOf(incoming.header.get('name')) || textOf(written) || 'character', this.#taken);
    this.#taken.add(id);
    const text = serializeEntry({ ...incoming, header: new Map([...incoming.header, ['id', id]]) });
    const { errors, warnings } = validateEntry(text, { id, books, profiles, strict: true });
    const importance = textOf(incoming.header.get('importance')) || 'minor';
    return { kind: 'new', id, text, importance, words: mdWordCount(text), errors, warnings } as const;
  }
}
