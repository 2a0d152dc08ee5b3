import assert from 'node:assert/strict';
import { test } from 'node:test';
import { CopyrightDetails } from '../../../src/window/details/copyrightDetails.ts';
import { isbnWarning } from '../../../src/window/details/isbnWarning.ts';
import { Shelf } from './shelf.ts';

async function load(book: object) {
  const shelf = new Shelf(book);
  const details = new CopyrightDetails('b1', shelf.request);
  await details.load();
  return { shelf, details, form: () => details.getView().loaded!.form };
}

test('only changed details are saved, and what is typed meanwhile stays', async () => {
  const { shelf, details, form } = await load({ edition: 'First' });
  assert.equal(await details.save(), false);
  details.edits.put({ copyrightYear: '2025' });
  const saving = details.save();
  details.edits.put({ edition: 'Second' });
  assert.equal(await saving, true);
  assert.equal(form().edition, 'Second');
  assert.equal(await details.save(), true);
  assert.deepEqual(shelf.sent, [
    [{ copyrightYear: '2025' }, { copyrightYear: '' }],
    [{ edition: 'Second' }, { edition: 'First' }],
  ]);
});

test('a refused save loses nothing of either side, and the next one goes through', async () => {
  const { shelf, details, form } = await load({ copyrightYear: '2024', edition: 'First' });
  details.edits.put({ copyrightYear: '2025', lccn: '2026912345' });
  shelf.change({ copyrightYear: '2026', edition: 'Second' });
  await assert.rejects(details.save(), /Copyright year: yours “2025” · other “2026”\./);
  assert.equal(shelf.book.lccn, '');
  assert.deepEqual([form().copyrightYear, form().lccn, form().edition], ['2025', '2026912345', 'Second']);
  assert.equal(await details.save(), true);
  assert.deepEqual([shelf.book.copyrightYear, shelf.book.lccn, shelf.book.edition], ['2025', '2026912345', 'Second']);
});

test('a control number that the date form cannot go on from is refused once it matters', async () => {
  const { details } = await load({ pcnMode: 'fixed', pcnLast: 'ORCHARD-01' });
  details.edits.put({ edition: 'Second' });
  assert.equal(await details.save(), true);
  details.edits.put({ pcnMode: 'date' });
  await assert.rejects(details.save(), { message: 'The Publisher Control Number must look like 26J06A.' });
});

test('the check digits of ISBNs', () => {
  const [ten, thirteen, other] = [/^This ISBN-10 check digit/, /^This ISBN-13 check digit/, /^An ISBN normally has/];
  const cases: [isbn: string, warning: RegExp][] = [
    ['', /^$/],
    ['978-0-306-40615-7', /^$/],
    ['978 0 306 40615 7', /^$/],
    ['978-0-306-40615-8', thirteen],
    ['0-306-40615-2', /^$/],
    ['0-306-40615-X', ten],
    ['0-8044-2957-x', /^$/],
    ['ISBN 0-306-40615-2', other],
    ['X306406152', other],
  ];
  for (const [isbn, warning] of cases) assert.match(isbnWarning(isbn), warning, isbn);
});
