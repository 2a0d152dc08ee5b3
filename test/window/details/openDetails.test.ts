import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BookDetailsForm } from '../../../src/shared/book/bookDetails/index.ts';
import { conflictsOf, noticeText } from '../../../src/window/details/detailsState.ts';
import { OpenDetails } from '../../../src/window/details/openDetails.ts';
import { Shelf } from './shelf.ts';

/** The dialog of a book on which the writer has typed something already. */
function open(details: object, typed: Partial<BookDetailsForm>) {
  const shelf = new Shelf(details);
  const dialog = new OpenDetails({ bookId: 'b1', request: shelf.request, book: { manifest: shelf.book, coverRev: 0 } });
  dialog.edits.put(typed);
  return { shelf, dialog, conflicts: () => conflictsOf(dialog.getView().state) };
}

test('what others change is taken in beside what the writer types', async () => {
  const { shelf, dialog } = open({ publisher: 'Ebb' }, { subtitle: 'A novel' });
  shelf.change({ publisher: 'Flood' });
  await dialog.refresh();
  const { state } = dialog.getView();
  assert.equal(state.form.publisher, 'Flood');
  assert.match(
    noticeText(state.notice),
    /^Publisher was just changed outside Marrowleaf, .* The new detail is shown below\.$/,
  );
  assert.equal((await dialog.save())?.saved?.publisher, 'Flood');
  assert.deepEqual(shelf.sent, [[{ subtitle: 'A novel' }, { subtitle: '' }]]);
});

test('a detail changed in two places waits for the writer’s choice', async () => {
  for (const [keepMine, subtitle] of [
    [true, 'Mine'],
    [false, 'Theirs'],
  ] as const) {
    const { shelf, dialog, conflicts } = open({}, { subtitle: 'Mine' });
    shelf.change({ subtitle: 'Theirs' });
    await dialog.refresh();
    assert.deepEqual(conflicts(), [{ key: 'subtitle', label: 'Subtitle', mine: 'Mine', theirs: 'Theirs' }]);
    assert.equal(await dialog.save(), undefined);
    assert.match(dialog.getView().error, /^Choose which version to keep/);
    assert.deepEqual(shelf.sent, []);

    dialog.settle(keepMine);
    assert.ok(await dialog.save());
    assert.deepEqual(shelf.sent, keepMine ? [[{ subtitle: 'Mine' }, { subtitle: 'Theirs' }]] : []);
    assert.equal(shelf.book.subtitle, subtitle);
  }
});

test('a save that comes too late writes nothing and shows both versions', async () => {
  const { shelf, dialog, conflicts } = open({}, { subtitle: 'Mine', publisher: 'Ebb' });
  shelf.change({ subtitle: 'Theirs' });
  assert.equal(await dialog.save(), undefined);
  assert.equal(shelf.book.publisher, '');
  assert.equal(conflicts().length, 1);
  assert.equal(dialog.getView().error, '');
  dialog.settle(true);
  assert.ok(await dialog.save());
  assert.deepEqual([shelf.book.subtitle, shelf.book.publisher], ['Mine', 'Ebb']);
});

test('a change that is read during a save is taken in after it', async () => {
  const { shelf, dialog } = open({ publisher: 'Ebb' }, { subtitle: 'Mine' });
  const disk = Promise.withResolvers<void>();
  shelf.disk = disk.promise;
  const saving = dialog.save();
  shelf.change({ subtitle: 'Theirs', publisher: 'Flood' });
  await dialog.refresh();
  assert.equal(dialog.getView().state.form.publisher, 'Ebb');
  disk.resolve();
  assert.equal(await saving, undefined);
  const { state } = dialog.getView();
  assert.deepEqual([state.form.publisher, state.conflicts], ['Flood', { subtitle: 'Theirs' }]);
});

test('details that cannot be saved are refused before anything is sent', async () => {
  const cases: [typed: Partial<BookDetailsForm>, message: string, tab: string][] = [
    [{ title: ' ' }, 'The title cannot be empty.', 'details'],
    [{ title: 'Salt' }, 'A book named "Salt" already exists.', 'references'],
    [{ pcnLast: '26J06A.1' }, 'The Publisher Control Number must look like 26J06A.', 'copyright'],
    [{ series: 'S', seriesNumber: 'two' }, 'The number in the series must be a number, such as 2 or 2.5.', 'details'],
  ];
  for (const [typed, message, tab] of cases) {
    const { shelf, dialog } = open({}, typed);
    shelf.taken = ['Salt'];
    dialog.showTab('references');
    assert.equal(await dialog.save(), undefined);
    assert.deepEqual([dialog.getView().error, dialog.getView().tab, shelf.sent], [message, tab, []]);
  }
});

test('without changes there is nothing to save, but a step goes on', async () => {
  const { shelf, dialog } = open({}, {});
  assert.deepEqual(await dialog.save(), {});
  const handedOver: object[] = [];
  assert.equal(await dialog.save(async (patch, base) => handedOver.push(patch, base)), undefined);
  assert.deepEqual([handedOver, shelf.sent], [[{}, {}], []]);
});
