import { randomBytes } from 'node:crypto';
import { mdWordCount } from '../../../shared/book/markdown/index.ts';
import type { AiImportPlan } from '../../../shared/characters/answers.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import { readAll } from '../casts.ts';
import type { Reach } from '../core/reach.ts';
import { resolve } from '../core/scopes.ts';
import type { CastReading } from '../foreignCasts.ts';
import { notesOf } from '../notes.ts';
import type { PlannedPage, PlannedPerson } from './readPlan.ts';
import type { AiImportSource } from './readReply.ts';

/** What an AI gave back, read for the review and not saved yet. */
export interface OpenAiImport {
  token: string;
  scope: SetScope;
  people: PlannedPerson[];
  pages: PlannedPage[];
  /** It came from a run, which notes again what it has noted before. */
  isRun: boolean;
}

/** Has read what an AI gave back, for the review. Nothing is written. */
export async function aiImportRead(
  reach: Reach,
  reading: CastReading,
  scope: SetScope,
  source: AiImportSource,
): Promise<{ open: OpenAiImport; plan: AiImportPlan }> {
  const set = await resolve(reach, scope);
  const isRun = 'files' in source;
  const { from, isUnfinished, ignored, people, pages } = await reading.reply(source, {
    books: set.books,
    profiles: set.settings.profiles,
    current: await readAll(set),
    onPages: isRun ? await notesOf(set) : undefined,
  });
  const token = randomBytes(8).toString('hex');
  return {
    open: { token, scope, people, pages, isRun },
    plan: {
      token,
      from,
      ...(isUnfinished && { isUnfinished }),
      ignored,
      people: people.map(({ incoming: _incoming, text: _text, ...person }) => person),
      notes: pages.map(({ id, label, text }) => ({ id, label, words: mdWordCount(text) })),
    },
  };
}
