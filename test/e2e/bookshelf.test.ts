import assert from 'node:assert/strict';
import { cp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import type { Locator, Page } from 'playwright-core';
import sharp from 'sharp';
import { chooseFor } from './bookMenu.ts';
import { type Program, startProgram } from './program.ts';

let program: Program;
let page: Page;
before(async () => {
  program = await startProgram({
    books: {
      'Tide/01 Opening.md': 'The weir froze on a Tuesday.\n',
      'Salt/01 One.md': 'Grain by grain.\n',
      'Lamps/01 One.md': 'Wick and oil.\n',
    },
  });
  page = program.page;
  await page.locator('.book-card').nth(2).waitFor();
});
after(() => program[Symbol.asyncDispose]());

const card = (title: string): Locator =>
  page.locator('.book-card, .hero').filter({ has: page.getByRole('heading', { name: title, exact: true }) });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const dialog = (name: string) => page.getByRole('dialog', { name });
const notice = (text: string) => page.getByLabel('Notices').getByText(text, { exact: true });
const choose = (title: string, item: string) => chooseFor(card(title), item);
const titles = () => page.locator('.book-card:not(.new-book, [hidden]) h2').allTextContents();
const booksIn = async (folder: string) => (await readdir(folder)).filter((name) => !/^[._]|\.md$/.test(name)).sort();

test('a book is made from the keyboard, and refused without a title', async () => {
  await button('New book').focus();
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await dialog('Create a new book').getByText('Give your book a title.').waitFor();
  await page.keyboard.type('Winter Orchard');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  await page.keyboard.type('Edda Farrow');
  await page.keyboard.press('Enter');
  await dialog('Create a new book').waitFor({ state: 'detached' });
  assert.deepEqual(await booksIn(program.bookshelf), ['Lamps', 'Salt', 'Tide', 'Winter Orchard']);

  await program.backToShelf(); // the new book has opened
  await page.getByRole('heading', { name: /, Edda$/ }).waitFor();
  await page.locator('.hero').getByRole('heading', { name: 'Winter Orchard' }).waitFor();
});

test('a half typed name goes on where it was when the writer comes back from another window', async () => {
  await choose('Salt', 'Rename…');
  await page.keyboard.type('Sea ');
  const field = dialog('Rename book').getByLabel('Book title');
  await field.evaluate((input) => {
    input.blur(); // what the browser does as its window is left and entered
    input.focus();
  });
  await page.keyboard.type('salt');
  assert.equal(await field.inputValue(), 'Sea salt');
  await page.keyboard.press('Escape');
});

test('a book is renamed, copied, archived, brought back and deleted', async () => {
  await choose('Salt', 'Rename…');
  await page.keyboard.type('Tide');
  await page.keyboard.press('Enter');
  await dialog('Rename book').getByText('A book named "Tide" is already on the bookshelf.').waitFor();
  await dialog('Rename book').getByLabel('Book title').fill('Brine');
  await page.keyboard.press('Enter');
  await notice('Renamed to "Brine".').waitFor();

  await choose('Brine', 'Clone…');
  await button('Clone').click();
  await notice('Created "Brine (Copy)".').waitFor();
  await card('Brine (Copy)').waitFor(); // the newest book takes the first place, and the others make room

  await choose('Brine', 'Archive');
  await button('Archive').click();
  await notice('"Brine" was archived.').waitFor();
  await choose('Brine (Copy)', 'Rename…');
  await page.keyboard.type('Brine');
  await page.keyboard.press('Enter');
  await card('Brine (Copy)').waitFor({ state: 'detached' }); // the first notice of that name may still be there

  await page.getByRole('tab', { name: 'Archive' }).click();
  await button('Restore').click();
  await dialog('Restore with a new name').waitFor();
  await page.keyboard.press('Enter');
  await notice('"Brine (Restored)" is back on the bookshelf.').waitFor();
  await page.getByText('No archived books.').waitFor();
  await page.getByRole('tab', { name: 'Your other books' }).click();

  await choose('Brine (Restored)', 'Delete…');
  await button('Delete book').click();
  await notice('"Brine (Restored)" was moved to the Recycle Bin.').waitFor();
  assert.deepEqual(await booksIn(program.bookshelf), ['Brine', 'Lamps', 'Tide', 'Winter Orchard']);
});

test('pinned books stand in front, and the filter finds the others', async () => {
  await card('Tide').hover();
  await card('Tide').getByTitle('Pin to top of the bookshelf').click();
  await card('Tide').getByTitle('Unpin from top').waitFor();
  assert.equal((await titles())[0], 'Tide');

  await page.getByLabel('Filter books').fill('LAMP');
  await card('Tide').waitFor({ state: 'hidden' });
  assert.deepEqual(await titles(), ['Lamps']);
  await page.getByLabel('Filter books').fill('');
});

test('a picture dropped on a book becomes its cover', async () => {
  const picture = join(program.documents, 'Front.PNG');
  await sharp({ create: { width: 400, height: 600, channels: 3, background: '#204060' } })
    .toFormat('png')
    .toFile(picture);
  const text = join(program.documents, 'notes.txt');
  await writeFile(text, 'No picture.');

  await drop(text, card('Lamps').locator('.cover'));
  await notice('Drop a JPEG or PNG image to use it as the cover.').waitFor();
  await drop(picture, card('Lamps').locator('.cover'));
  await notice('Cover updated for "Lamps".').waitFor();
  await page.locator('img.cover').waitFor();
  await page.evaluate('document.querySelector("img.cover").decode()'); // fails when no picture came
});

/** Drops a file as the desktop does. */
async function drop(file: string, target: Locator): Promise<void> {
  const box = (await target.boundingBox())!;
  const session = await page.context().newCDPSession(page);
  const data = { items: [], files: [file], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x: box.x + 20, y: box.y + 20, data });
  await session.detach();
}

test('a book that is put into the folder, and one that is taken away, show on the bookshelf', async () => {
  await cp(join(program.bookshelf, 'Tide'), join(program.documents, 'Ebb'), { recursive: true });
  for (const own of ['book.json', '.versions']) // texts that another program has brought
    await rm(join(program.documents, 'Ebb', own), { recursive: true, force: true });
  await rename(join(program.documents, 'Ebb'), join(program.bookshelf, 'Ebb'));
  await card('Ebb').waitFor();
  await rm(join(program.bookshelf, 'Ebb'), { recursive: true });
  await card('Ebb').waitFor({ state: 'detached' });
});

test('a dialog stays while the bookshelf cannot be reached; what is asked for meanwhile is answered', async () => {
  const away = `${program.bookshelf} away`;
  await choose('Lamps', 'Book details…');
  await page.getByLabel('Subtitle').fill('Wicks');
  await rename(program.bookshelf, away);
  await page.getByText('Your bookshelf cannot be reached').waitFor();
  await page.keyboard.type('!');
  await rename(away, program.bookshelf);
  await card('Lamps').waitFor();
  await button('Save details').click();
  await notice('Book details saved.').waitFor();
  assert.match(await readFile(join(program.bookshelf, 'Lamps/book.json'), 'utf8'), /Wicks!/);

  await rename(program.bookshelf, away);
  await page.getByText('Your bookshelf cannot be reached').waitFor();
  await button('Import manuscript').click();
  await notice('Your bookshelf cannot be reached. Connect its drive or network folder first.').waitFor();
  await rename(away, program.bookshelf);
  await card('Lamps').waitFor();
  assert.equal(await page.getByRole('dialog').count(), 0);
});

test('Escape closes the newest layer and the focus goes back to where it was', async () => {
  const focused = () => page.evaluate('document.activeElement.title || document.activeElement.textContent');
  await card('Lamps').getByTitle('Book actions').focus();
  await page.keyboard.press('Enter');
  assert.equal(await focused(), 'Open');
  await page.keyboard.press('End');
  assert.equal(await focused(), 'Delete…');
  await page.keyboard.press('Enter');
  await dialog('Delete book?').waitFor();
  await page.keyboard.press('Escape');
  await dialog('Delete book?').waitFor({ state: 'detached' });
  assert.equal(await focused(), 'Book actions');

  await button('New book').focus();
  await page.keyboard.press('Enter');
  await page.keyboard.type('Half a title');
  await page.keyboard.press('Escape');
  assert.equal(await focused(), 'Keep editing');
  await page.keyboard.press('Escape');
  assert.equal(await page.getByLabel('Title', { exact: true }).inputValue(), 'Half a title');
  await page.keyboard.press('Escape');
  await button('Discard changes').click();
  assert.equal(await focused(), 'New book');
});

test('the focus stays on the shelf when its book leaves', async () => {
  await card('Lamps').getByTitle('Book actions').focus();
  await page.keyboard.press('Enter');
  for (const key of ['End', 'ArrowUp', 'Enter']) await page.keyboard.press(key);
  await dialog('Archive book?').waitFor();
  await page.keyboard.press('Enter');
  await card('Lamps').waitFor({ state: 'detached' });
  await page.locator('article [title="Book actions"]:focus').waitFor();

  await page.getByRole('tab', { name: 'Archive' }).click();
  await card('Lamps').getByRole('button', { name: 'Restore' }).focus();
  await page.keyboard.press('Enter');
  await card('Lamps').locator('[title="Book actions"]:focus').waitFor(); // it is the book in hand now
  await page.getByRole('tab').first().click();
});

test('the second half of a double click does nothing to what the first has brought', async () => {
  await button('New book').dblclick();
  await dialog('Create a new book').waitFor();
  await page.mouse.click(5, 300);
  await dialog('Create a new book').waitFor({ state: 'detached' });

  for (const title of ['Lamps', 'Tide']) {
    await choose(title, 'Archive');
    await button('Archive').click();
    await card(title).waitFor({ state: 'detached' });
  }
  await page.getByRole('tab', { name: 'Archive' }).click();
  await button('Restore').first().dblclick();
  await button('Restore').nth(1).waitFor({ state: 'detached' });
  await button('Restore').click();
  await page.getByText('No archived books.').waitFor();
  const notices = await page.locator('.notice').allTextContents();
  assert.equal(new Set(notices).size, notices.length, notices.join('\n'));
  await page.getByRole('tab').first().click();
});

/** Presses the mouse at a time that is the hand's own: between two presses, a busy machine may take longer than a person. */
async function press({ x, y }: { x: number; y: number }, time = Date.now()): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const button = { x, y, button: 'left', clickCount: 1, timestamp: time / 1000 } as const;
  for (const type of ['mousePressed', 'mouseReleased'] as const)
    await session.send('Input.dispatchMouseEvent', { type, ...button });
  await session.detach();
}

test('pressed twice at the pace of a person, no button does what another one that has come in its place would do', async () => {
  await card('Tide').getByTitle('Book actions').click();
  const item = (await page.getByRole('menuitem', { name: 'Delete…' }).boundingBox())!;
  const hand = { x: item.x + item.width / 2, y: item.y + item.height / 2 };
  const start = Date.now();
  await press(hand, start);
  const question = dialog('Delete book?');
  await question.waitFor();
  // One of its buttons comes to where the mouse is, whatever the size of this window.
  const place = (await question.getByRole('button', { name: 'Cancel' }).boundingBox())!;
  const shift = `${hand.x - place.x - 20}px ${hand.y - place.y - 20}px`;
  await question.evaluate((modal, shift) => modal.style.setProperty('translate', shift), shift);
  await press(hand, start + 1000);
  await page.waitForTimeout(1200); // by now it has been seen
  await question.waitFor();
  await press(hand);
  await question.waitFor({ state: 'detached' });
});

test('after a click beside a dialog, only a double click is kept from what could be seen behind it', async () => {
  const behind = (await button('Change…').boundingBox())!;
  const hand = { x: behind.x + 10, y: behind.y + 10 };
  await page.keyboard.press('Control+n');
  await dialog('Create a new book').waitFor();
  const start = Date.now();
  await press(hand, start);
  await dialog('Create a new book').waitFor({ state: 'detached' });
  await press(hand, start + 300);
  assert.equal(await page.getByRole('menu').count(), 0);
  await page.waitForTimeout(500);
  await press(hand);
  await page.getByRole('menu').waitFor();
  await page.keyboard.press('Escape');
});

test('a new book can be begun from an open one', async () => {
  await page.locator('.hero').getByText('Continue writing').click();
  await page.getByLabel('Chapter text').waitFor();
  await page.keyboard.press('Control+n');
  await dialog('Create a new book').waitFor();
  await page.locator('.hero').waitFor();
  await page.keyboard.press('Escape');
});

test('another bookshelf is opened, with the books brought along', async () => {
  const other = join(program.documents, 'Attic');
  await program.answerDialog(other);
  await button('Change…').click();
  await page.getByRole('menuitem', { name: 'Choose a folder…' }).click();
  await button('Open it with default settings').click();
  const isAfresh = page.waitForEvent('load'); // the list behind the dialogs may show the other bookshelf before
  await button('Copy books').click();
  await isAfresh;
  await page.getByRole('button', { name: other, exact: true }).waitFor();
  assert.deepEqual(await booksIn(other), ['Brine', 'Lamps', 'Tide', 'Winter Orchard']);
  assert.match(await readFile(join(other, 'Tide', 'book.json'), 'utf8'), /"title": "Tide"/);
});

test('however much there is to tell at a start, the book in hand can be opened', async () => {
  await page.setViewportSize({ width: 1280, height: 720 });
  const kept = ['One', 'Two', 'Three', 'Four'].map((chapter) => ({
    ...{ bookId: `gone-${chapter}`, chapterId: 'gone', book: 'The Lighthouse Keeper’s Daughter', chapter },
    path: `.versions/${chapter}/2026-12-31 2210 unsaved edits.md`,
  }));
  await writeFile(join(program.documents, '.userdata/kept-edits.json'), JSON.stringify(kept));
  await program.backToShelf();
  const dismiss = page.getByLabel('Notices').getByRole('button', { name: 'Dismiss' });
  await dismiss.nth(3).waitFor();
  await button('Continue writing').last().click({ trial: true, timeout: 5000 });
  for (let left = kept.length; left; left--) await dismiss.first().press('Enter');
});
