import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { EditorRun } from '../../../src/shared/ai/types.ts';
import { type DoneRun, EditorRunsStore, type LoadingRun } from '../../../src/window/ai/review/editorRuns.ts';
import type { ipcInvoke } from '../../../src/window/app/request.ts';

const about = { providerName: 'A', provider: 'a', model: 'm', scope: 'chapter' as const, checks: [], from: 0 };
const reviewOf = (review: string): DoneRun => ({
  ...about,
  status: 'done',
  review,
  issues: [
    { id: 'i0', category: 'grammar', quote: 'He go', problem: '', suggestion: '', severity: 'low', located: true },
  ],
  truncated: false,
  date: '2026-07-04T10:00:00.000Z',
});
const loading = (earlier: DoneRun | null): LoadingRun => ({ ...about, status: 'loading', req: 1, to: 9, earlier });

/** A book of these reviews, and a store that knows them. */
async function bookOf(reviews: Record<string, EditorRun>) {
  const disk = new Map(Object.entries(reviews));
  const faults: Error[] = [];
  const request = async (channel: string, _book: string, chapter: string, run: EditorRun) => {
    if (channel === 'book:editorRuns:get') return Object.fromEntries(disk);
    const fault = faults.shift();
    if (fault) throw fault;
    return disk.set(chapter, run);
  };
  const runs = new EditorRunsStore(request as unknown as typeof ipcInvoke);
  await runs.loadEditorRuns('b');
  return { disk, faults, runs, held: (chapter: string) => runs.getEditorRun('b', chapter) as DoneRun | null };
}

test('a review that fails leaves the chapter with its earlier one, here and on disk', async () => {
  const { disk, runs, held } = await bookOf({ one: reviewOf('Earlier.') });
  for (const [chapter, earlier] of [
    ['one', 'Earlier.'],
    ['two', undefined],
  ] as const) {
    const run = loading(held(chapter));
    runs.setEditorRun('b', chapter, run);
    assert.equal(runs.editorRunStatus('b', chapter), 'loading');
    runs.takeBack('b', chapter, run);
    assert.equal(held(chapter)?.review, earlier);
    await runs.flush();
    assert.equal(disk.get(chapter)?.review, earlier);
  }
});

test('what another program stored comes in, but not over what is on its way to the disk or being made', async () => {
  const { disk, runs, held } = await bookOf({ one: reviewOf('1'), two: reviewOf('2'), gone: reviewOf('3') });
  runs.setEditorRun('b', 'two', reviewOf('Mine.'));
  runs.setEditorRun('b', 'three', loading(null));
  disk.set('one', reviewOf('Theirs.')).set('two', reviewOf('Theirs.')).set('three', reviewOf('Theirs.')).delete('gone');
  await runs.reloadEditorRuns('b');
  assert.deepEqual([held('one')?.review, held('two')?.review, held('gone')], ['Theirs.', 'Mine.', null]);
  assert.equal(held('three')?.status, 'loading');
  await runs.flush();
  assert.equal(disk.get('two')?.review, 'Mine.');
  assert.equal(disk.get('two')?.issues[0] && 'located' in disk.get('two')!.issues[0]!, false);
});

test('a review that the disk had no room for is stored when there is some', async () => {
  const { disk, faults, runs, held } = await bookOf({});
  faults.push(new Error('The disk is full.'));
  runs.setEditorRun('b', 'one', reviewOf('Paid for.'));
  await runs.flush();
  await runs.reloadEditorRuns('b');
  assert.deepEqual([disk.size, held('one')?.review], [0, 'Paid for.']);
  await runs.flush();
  assert.equal(disk.get('one')?.review, 'Paid for.');
});
