import { cleanEditorRun } from '../../../shared/ai/editorRun.ts';
import type { EditorRun } from '../../../shared/ai/types.ts';
import { cleanAiCheck, cleanPassages } from '../../../shared/book/aiChecks.ts';
import { same } from '../../../shared/book/json.ts';
import type { AiCheck, AiCheckPassage } from '../../../shared/book/types.ts';
import { isRecord, recordOf } from '../../../shared/book/values.ts';
import type { Bookshelf } from '../bookshelf.ts';
import type { Library } from '../index.ts';
import { _locate, locate } from '../locate.ts';
import { SIDE_FILES } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { undisturbed } from '../trackedWrites.ts';
import { readSideFile, recordsOf, sideFileForWrite, withMember, writeSideFile } from './file.ts';

/** Each chapter's last review by the AI Editor, and its last check for AI text. */
const { aiEditor: RUNS, aiChecks: CHECKS } = SIDE_FILES;

export const readEditorRuns = async (library: Library, id: string): Promise<Record<string, EditorRun>> =>
  cleanMembers(await readSideFile((await locate(library, id)).dir, RUNS), cleanEditorRun);

export const readAiChecks = async (dir: string): Promise<Record<string, AiCheck>> =>
  cleanMembers(await readSideFile(dir, CHECKS), cleanAiCheck);

const cleanMembers = <Entry>(data: unknown, clean: (entry: unknown) => Entry | undefined): Record<string, Entry> =>
  Object.fromEntries(
    Object.entries(recordOf(data)).flatMap(([key, value]) => {
      const entry = clean(value);
      return entry === undefined ? [] : [[key, entry] as const];
    }),
  );

/** Stores a chapter's review, or removes it. */
export async function _saveEditorRun(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  chapterId: string,
  run: EditorRun | null,
): Promise<true> {
  await undisturbed(async () => {
    const { dir } = await _locate(shelf, token, id);
    const file = await sideFileForWrite(dir, RUNS, recordOf);
    await writeSideFile(shelf, token, file, withMember(file.data, chapterId, isRecord(run) ? run : null));
  });
  return true;
}

/** Stores a chapter's check in place of its earlier one. */
export async function _recordAiCheck(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  chapterId: string,
  result: Omit<AiCheck, 'date'>,
): Promise<AiCheck> {
  const check: AiCheck = { ...withPassages(result, cleanPassages(result?.passages)), date: new Date().toISOString() };
  return undisturbed(async () => {
    const { dir } = await _locate(shelf, token, id);
    const file = await sideFileForWrite(dir, CHECKS, recordsOf<AiCheck>);
    await writeSideFile(shelf, token, file, withMember(file.data, chapterId, check), 2);
    return check;
  });
}

/**
 * Stores the highlights of a chapter's check, which `date` names. When another check has taken its place, nothing is
 * stored. Gives the check that holds now.
 */
export async function _saveAiHighlights(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  chapterId: string,
  date: string,
  passages: AiCheckPassage[],
): Promise<AiCheck | null> {
  return undisturbed(async () => {
    const { dir } = await _locate(shelf, token, id);
    const file = await sideFileForWrite(dir, CHECKS, recordsOf<AiCheck>).catch(() => null);
    const check = new Map(Object.entries(file?.data ?? {})).get(chapterId);
    if (!file || !check) return null;
    const highlights = cleanPassages(passages);
    if (check.date !== date || same(highlights, check.passages ?? [])) return check;
    const changed = withPassages(check, highlights);
    await writeSideFile(shelf, token, file, withMember(file.data, chapterId, changed), 2);
    return changed;
  });
}

function withPassages<Check extends Partial<AiCheck>>(check: Check, passages: AiCheckPassage[]): Check {
  const { passages: _, ...rest } = check;
  return (passages.length ? { ...rest, passages } : rest) as Check;
}
