import assert from 'node:assert/strict';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { person } from '../main/characters/cast.ts';
import { checkAccess, showScheme } from './axe.ts';
import { startProgram } from './program.ts';

const TEXT = 'Oda read the gauge.\n\nNobody in Hollin had. “In Hollin,” said Ruan, “they sleep.”\n';
const finding = {
  ...{ id: 'i1', category: 'characters', severity: 'low', quote: 'read the gauge', suggestion: '' },
  ...{ problem: 'The entry says she cannot read.', character: 'oda', entrySection: 'Background', entryText: 'Reads.' },
};
const review = {
  ...{
    status: 'done',
    providerName: 'A',
    provider: 'a',
    model: 'm',
    scope: 'chapter',
    checks: ['characters'],
    from: 0,
  },
  ...{ review: '', truncated: false, date: '2026-07-04T10:00:00.000Z', issues: [finding] },
};
const chapter = { type: 'chapter', id: '0123456789', title: 'Gauge', file: 'chapters/gauge.md' };
const program = await startProgram({
  books: {
    'Weir/book.json': JSON.stringify({ id: '9876543210', title: 'Weir', front: [], body: [chapter], back: [] }),
    [`Weir/${chapter.file}`]: TEXT,
    'Weir/.ai-editor.json': JSON.stringify({ [chapter.id]: review }),
    'Weir/characters/oda.md': person('oda', 'Oda Lanyon', { Background: 'Never went to school.' }, ['Oda']),
    'Weir/characters/ruan.md': person('ruan', 'Ruan'),
  },
});
after(() => program[Symbol.asyncDispose]());
const { page } = program;
const file = (name: string) => readFileSync(join(program.bookshelf, 'Weir', name), 'utf8');
const text = () => page.getByRole('textbox', { name: 'Chapter text' });
const marks = () => program.textsOf('.char-name');
const button = (name: string | RegExp) => page.getByRole('button', { name });
async function checkBothSchemes(selector: string) {
  for (const scheme of ['lamplight', 'marrowleaf']) {
    await showScheme(page, scheme);
    await checkAccess(page, selector);
  }
}

await button('Continue writing').last().click();
await page.locator('.char-name').nth(1).waitFor();

test('a name is marked once it is typed; the mark is no edit, and never gets into the file', async () => {
  assert.deepEqual(await marks(), ['Oda', 'Ruan']);
  await text().press('Control+End');
  await page.keyboard.type('And Ruan slept');
  await page.locator('.char-name').nth(2).waitFor();
  await page.keyboard.press('Control+s');
  await page.getByText(/^Saved/).waitFor();
  assert.equal(file(chapter.file), `${TEXT.trimEnd()}And Ruan slept\n`);
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+s');
  await page.locator('.char-name').nth(2).waitFor({ state: 'detached' });
  assert.equal(await text().textContent(), TEXT.replaceAll('\n', ''));
});

test('the Characters tab takes up new names, and follows what other programs write', async () => {
  await page
    .getByTitle('Show the characters in this chapter')
    .or(page.getByRole('tab', { name: /Characters/ }))
    .click();
  await button(/Oda Lanyon/).waitFor();
  await checkBothSchemes('.side');
  const hollin = page.locator('.new-names li', { hasText: 'Hollin' });
  await hollin.hover();
  await hollin.getByRole('combobox').selectOption('Oda Lanyon');
  await page.locator('.char-name', { hasText: 'Hollin' }).first().waitFor();
  assert.match(file('characters/oda.md'), /^aliases: \[Oda, Hollin\]$/m);

  writeFileSync(
    join(program.bookshelf, 'Weir/characters/oda.md'),
    person('oda', 'Oda Lanyon', { Background: 'Never went to school.' }, ['Oda']),
  );
  await hollin.waitFor();
  await hollin.hover();
  await button('Not a character: stop listing Hollin').click();
  await button('1 name set aside').click();
  await button('List Hollin again').click();
  await hollin.waitFor();
  await hollin.getByTitle('Add Hollin to the characters').click();
  await page.getByText('Hollin is in the character list now.').waitFor();
  await page.locator('.char-name', { hasText: 'Hollin' }).first().waitFor();

  await button(/Hollin.*2×/).click();
  for (const before of ['Nobody in ', 'Nobody in Hollin had. “In ', 'Nobody in ']) {
    await button('Next mention').click();
    const upTo = await page.evaluate(() => {
      const { startContainer, startOffset } = getSelection()!.getRangeAt(0);
      const range = document.createRange();
      range.setStart(document.querySelectorAll('.prose p')[1]!, 0);
      range.setEnd(startContainer, startOffset);
      return [String(range), String(getSelection())];
    });
    assert.deepEqual(upTo, [before, 'Hollin']);
  }
});

test('a finding about somebody goes into one section of their entry, unless that was changed meanwhile', async () => {
  await page.getByRole('tab', { name: /AI Editor/ }).click();
  const before = file('characters/oda.md');
  await button('Update the entry…').click();
  const dialog = page.getByRole('dialog', { name: 'Update Oda Lanyon' });
  await dialog.getByText('Never went to school.').waitFor();
  await checkBothSchemes('.modal');
  const other = before.replace('Never went', 'She never went');
  writeFileSync(join(program.bookshelf, 'Weir/characters/oda.md'), other);
  await dialog.getByRole('button', { name: 'Save to the entry' }).click();
  await dialog.getByText(/changed by another program since this opened/).waitFor();
  assert.equal(file('characters/oda.md'), other);
  await dialog.getByRole('button', { name: 'Cancel' }).click();

  await button('Update the entry…').click();
  await dialog.getByRole('button', { name: 'Save to the entry' }).click();
  await page.getByText('Oda Lanyon entry was updated.').waitFor();
  assert.equal(file('characters/oda.md'), other.replace('She never went to school.', 'Reads.'));
  await page.locator('.ed-note').waitFor({ state: 'detached' });
});

test('pointing at a name shows who it is, and leads to the entry', async () => {
  const name = page.locator('.char-name', { hasText: 'Oda' });
  await name.hover();
  const card = page.getByRole('dialog', { name: 'Oda Lanyon' });
  await card.waitFor();
  await checkBothSchemes('.card');
  await page.keyboard.type('x');
  await card.waitFor({ state: 'detached' });
  await page.mouse.move(0, 0);
  await name.hover();
  await card.waitFor();
  await page.locator('.desk').evaluate((desk) => desk.dispatchEvent(new Event('scroll')));
  await card.waitFor({ state: 'detached' });
  await page.mouse.move(0, 0);
  await name.hover();
  await card.getByRole('button', { name: 'Open entry' }).click();
  await page.getByRole('heading', { name: 'Oda Lanyon', level: 1 }).waitFor();
});

test('who writes in an entry goes on where they were when other programs write it', async () => {
  const path = join(program.bookshelf, 'Weir/characters/oda.md');
  const background = page.getByRole('textbox', { name: 'Background' });
  await background.press('Control+Home');
  await page.keyboard.type('She ');
  await page.getByRole('status').getByText('Saved', { exact: true }).waitFor();
  writeFileSync(path, file('characters/oda.md').replace('Reads.', 'reads the gauge.'));
  writeFileSync(join(program.bookshelf, 'Weir/characters/ruan.md'), person('ruan', 'Ruan Oake')); // two in one go
  await page.waitForFunction(() => [...document.querySelectorAll('textarea')].some(({ value }) => /gauge/.test(value)));
  await page.keyboard.type('never ');
  assert.equal(await background.inputValue(), 'She never reads the gauge.');
  await page.keyboard.press('Control+z'); // not one letter alone
  assert.equal(await background.inputValue(), 'She reads the gauge.');
});

test('what goes from a long section can be brought back after a word in another one, and comes in sight', async () => {
  const background = page.getByRole('textbox', { name: 'Background' });
  await background.press('Control+End');
  await page.keyboard.insertText('\nShe waits.'.repeat(60));
  const before = await background.inputValue();
  for (let letter = 0; letter < 9; letter++) await page.keyboard.press('Backspace');
  await page.getByRole('textbox', { name: 'Quirks' }).press('Control+End');
  await page.keyboard.type(' Whistles.');
  await background.press('Control+Home');
  const scrolled = () => page.locator('.entry-desk').evaluate(({ scrollTop }) => scrollTop);
  const atTop = await scrolled();
  await page.keyboard.press('Control+z');
  assert.equal(await background.inputValue(), before);
  assert.ok((await scrolled()) > atTop);
  await page.keyboard.press('Control+z');
  assert.match(await page.getByRole('textbox', { name: 'Quirks' }).inputValue(), / Whistles\.$/);
});

test('a field stays under the mouse when its entry has to wait for a choice, and that is in sight', async () => {
  const background = page.getByRole('textbox', { name: 'Background' });
  const placeOf = async () => (await background.boundingBox())!.y;
  await background.click();
  const before = await placeOf();
  await page.keyboard.type('Once ');
  writeFileSync(join(program.bookshelf, 'Weir/characters/oda.md'), file('characters/oda.md').replace('reads', 'read'));
  await page.getByText('Changed in two places.').waitFor();
  assert.equal(await placeOf(), before);
  const { y, height } = (await button('Use the other version').boundingBox())!;
  assert.ok(y + height < (await page.evaluate<number>('innerHeight')));
  await button('Use the other version').click();
  await page.getByText('Changed in two places.').waitFor({ state: 'detached' });
});

test('what is removed from an entry leaves the cursor in no other text', async () => {
  const notes = page.getByRole('textbox', { name: 'Notes' });
  await page.locator('.add').getByRole('button', { name: 'Notes' }).click();
  await notes.waitFor();
  await page.keyboard.type('Left-handed.');
  await button('Remove "Notes"').press('Enter');
  await page.getByRole('dialog', { name: 'Remove "Notes"?' }).waitFor();
  await page.keyboard.press('Enter');
  await notes.waitFor({ state: 'detached' });
  await page.keyboard.press('Enter');
  assert.equal(await page.evaluate('document.activeElement.matches("textarea, button")'), false);
});

test('an empty page of notes has the cursor once it is opened, and wherever its sheet is pressed', async () => {
  const text = page.getByRole('textbox', { name: 'Rulings' });
  for (const name of ['POV', 'Rulings']) {
    await page.getByRole('navigation', { name: 'Names and notes' }).getByRole('button', { name }).click();
    await page.getByRole('textbox', { name }).waitFor();
  }
  await page.keyboard.type('The weir ');
  await page.getByRole('searchbox', { name: 'Search names' }).focus();
  const sheet = (await page.locator('.entry').boundingBox())!;
  await page.mouse.click(sheet.x + 10, sheet.y + sheet.height / 2);
  await page.keyboard.press('Control+End');
  await page.keyboard.type('has no capital.');
  assert.equal(await text.inputValue(), 'The weir has no capital.');
});

test('a copy that a sync service made of a page of notes is named once, with the way to it', async () => {
  await page.getByRole('status').getByText('Saved', { exact: true }).waitFor();
  const copy = join(program.bookshelf, 'Weir/notes/rulings (Ann’s conflicted copy 2026-10-16).md');
  writeFileSync(copy, 'The weir has a capital.\n');
  const notice = page.locator('.notice', { hasText: 'Copies of notes pages found' });
  const openAgain = async () => {
    await page.locator('.book-bar').getByRole('button').first().click();
    await button('Characters').first().click();
    await page.getByRole('searchbox', { name: 'Search names' }).waitFor();
  };
  await openAgain();
  await notice.getByRole('button', { name: 'Show in folder' }).click();
  await notice.waitFor({ state: 'detached' });
  await program.hasShown(copy);
  await openAgain();
  await button('Ruan').first().click();
  await page.getByRole('textbox', { name: 'Background' }).waitFor();
  assert.equal(await notice.count(), 0);
});
