import { normalizeMd } from '../../../shared/book/markdown/index.ts';
import { memberOf } from '../../../shared/book/values.ts';
import type { AiImportChoices, AiImportResult } from '../../../shared/characters/answers.ts';
import { parseEntry, serializeEntry } from '../../../shared/characters/entry.ts';
import { joinEntry, newNotes } from '../../../shared/characters/reply/index.ts';
import { exists } from '../../disk.ts';
import { sentenceOf } from '../../fileRefusal.ts';
import { writeFileTracked } from '../../library/trackedWrites.ts';
import { readTextFile } from '../../textFile/index.ts';
import { entryFile, takenIds } from '../core/entryFiles.ts';
import { guardedWrite } from '../core/guardedWrite.ts';
import type { Turn } from '../core/reach.ts';
import { type ResolvedSet, resolve } from '../core/scopes.ts';
import { notePath, notesOf } from '../notes.ts';
import type { OpenAiImport } from './plan.ts';
import type { PlannedPerson } from './readPlan.ts';

type Outcome = 'added' | 'updated' | 'skipped' | 'unchanged';

/** Saves what the writer chose in the review. One person's failure keeps no other from being saved. */
export async function doAiImportCommit(
  turn: Turn,
  { scope, people, pages, isRun }: OpenAiImport,
  { skip = [], same = [], addBelow = {}, importance = {}, notes = [] }: AiImportChoices = {},
): Promise<AiImportResult> {
  const set = await resolve(turn, scope);
  const there = await takenIds(set.dir);
  const result: AiImportResult = { added: 0, updated: 0, skipped: [], failed: [], scope };

  const save = (person: PlannedPerson, target: { id: string; name: string } | undefined): Promise<Outcome> =>
    target
      ? joinPerson(turn, set, person, target, memberOf(addBelow, person.key) ?? [])
      : addPerson(turn, set, person, there, memberOf(importance, person.key));

  for (const person of people) {
    if (skip.includes(person.key) || person.kind === 'same' || person.kind === 'failed') continue;
    const target = targetOf(person, same.includes(person.key));
    const name = target?.name ?? person.name;
    try {
      const outcome = await save(person, target);
      if (outcome === 'skipped') result.skipped.push(name);
      else if (outcome !== 'unchanged') result[outcome]++;
    } catch (error) {
      result.failed.push(`${name}: ${sentenceOf(error)}`);
    }
  }

  const onPages = await notesOf(set);
  for (const { id, label, text } of pages) {
    const page = onPages[id];
    const added = isRun ? newNotes(page, text) : text;
    if (!notes.includes(id) || !added || page.includes(added)) continue;
    const whole = normalizeMd([page.trim(), added].filter(Boolean).join('\n\n'));
    const what = `The ${label} page`;
    await guardedWrite(turn, notePath(set.dir, id).file, whole, { base: page, decode: set.decode, what }).catch(
      (error) => result.failed.push(`${label}: ${sentenceOf(error)}`),
    );
  }
  return result;
}

/** Whose entry a person is joined to; nothing for a person who gets an entry of their own. */
function targetOf(
  { kind, targetId, targetName, maybe }: PlannedPerson,
  isSame: boolean,
): { id: string; name: string } | undefined {
  if (kind === 'update') return { id: targetId!, name: targetName! };
  return isSame && maybe ? { id: maybe.targetId, name: maybe.targetName } : undefined;
}

async function addPerson(
  turn: Turn,
  set: ResolvedSet,
  { id, text }: PlannedPerson,
  there: Set<string>,
  importance: string | undefined,
): Promise<Outcome> {
  const file = entryFile(set.dir, id!);
  if (there.has(id!.toLowerCase()) || (await exists(file))) return 'skipped';
  const entry = parseEntry(text);
  if (importance) entry.header.set('importance', importance);
  await writeFileTracked(turn.shelf, file, serializeEntry(entry), { read: null });
  there.add(id!.toLowerCase());
  return 'added';
}

/** The review may have lasted for hours: the entry is read anew, and joined to what it says now. */
async function joinPerson(
  turn: Turn,
  set: ResolvedSet,
  { incoming }: PlannedPerson,
  { id, name }: { id: string; name: string },
  addBelow: string[],
): Promise<Outcome> {
  const file = entryFile(set.dir, id);
  const disk = await readTextFile(file, set.decode).catch(() => null);
  if (!disk) return 'skipped';
  const { text, changes } = joinEntry(disk.text, incoming, { books: set.books, addBelow });
  if (!changes.some(({ applied }) => applied)) return 'unchanged';
  const what = `${name}'s entry`;
  await guardedWrite(turn, file, text, { base: disk.text, keepReplaced: true, decode: set.decode, what });
  return 'updated';
}
