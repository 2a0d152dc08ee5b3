import assert from 'node:assert/strict';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { EXPORT_FORMATS } from '../../src/shared/export/formats.ts';
import { CHAPTERS, PROOF_TITLE, proofBook } from '../fixtures/proofBook.ts';
import { unzipped } from '../main/export/unzipped.ts';
import { snapshot } from '../main/library/shelf.ts';
import { checkAccess, checkBothSchemes, showScheme } from './axe.ts';
import { startProgram } from './program.ts';

const program = await startProgram({ books: await proofBook() });
after(() => program[Symbol.asyncDispose]());
const { page } = program;
const book = join(program.bookshelf, PROOF_TITLE);

const dialog = page.getByRole('dialog', { name: 'Export book' });
const exportButton = dialog.getByRole('button', { name: 'Export…' });
const format = (name: string) => dialog.getByRole('radio', { name });
const notice = (text: string | RegExp) => page.locator('.notice').getByText(text);
const history = async () => JSON.parse(await readFile(join(book, 'book.json'), 'utf8')).pcnHistory ?? [];
const open = async () => {
  await page.getByRole('button', { name: 'Export', exact: true }).first().click();
  await dialog.getByText('File name').waitFor();
};

const reload = async () => {
  const isLoaded = page.waitForEvent('load');
  await program.invoke('app:reload').catch(() => {}); // its answer may not outlive the page
  await isLoaded; // or the dialog would open on the page that is about to go
};
beforeEach(reload);

test('a book leaves in every format, and its chapters stay as they are', async () => {
  const chapters = await snapshot(join(book, 'chapters'));
  await open();
  const offered = await dialog.locator('.picks input').count();
  let count = 0;
  for (const { id, label } of EXPORT_FORMATS) {
    if (!(await dialog.isVisible())) await open();
    if ((await format(label).count()) === 0) continue;
    await format(label).check({ force: true });
    const name = `Out.${id}`;
    await program.answerDialog(join(program.documents, name));
    await exportButton.click();
    if (id === 'pdf')
      await page.getByRole('dialog', { name: 'PDF created' }).getByRole('button', { name: 'No' }).click();
    if (id === 'epub') await page.getByRole('button', { name: 'Export without them' }).click();
    await notice(name).waitFor();
    await dialog.waitFor({ state: 'detached' });
    assert.ok((await readFile(join(program.documents, name))).length > 1000);
    assert.equal((await history()).length, ++count);
  }
  assert.equal(count, offered);
  assert.deepEqual(await snapshot(join(book, 'chapters')), chapters);
});

test('an export that fails says why, one that is cancelled nothing, and both leave the dialog and the book as they were', async () => {
  const before = await history();
  await open();
  await format('Plain text').check({ force: true });
  await exportButton.click(); // the file dialog is cancelled
  await exportButton.and(page.locator('[aria-disabled="false"]')).waitFor();
  if (process.platform === 'linux') {
    await program.answerDialog('/sys/Out.txt'); // where not even the superuser can write
    await page.keyboard.press('Enter'); // the button has kept the focus
    await notice('Could not write "Out.txt". If it is open in another program, close it and try again.').waitFor();
  }
  assert.deepEqual(await history(), before);
});

test('the keyboard alone chooses a format, changes an option, exports, and shows the file', async () => {
  await page.getByRole('button', { name: 'Export', exact: true }).first().focus();
  await page.keyboard.press('Enter');
  await dialog.getByText('File name').waitFor();
  const tabTo = async (name: RegExp) => {
    for (let steps = 0; steps < 60; steps++) {
      const focused = await page.evaluate<string>(
        `(({ labels, ariaLabel, textContent, tabIndex }) =>
          tabIndex < 0 ? '' : labels?.[0]?.textContent || ariaLabel || textContent)(document.activeElement)`,
      );
      if (name.test(focused)) return;
      await page.keyboard.press('Tab');
    }
    assert.fail(`The Tab key does not lead to ${name}.`);
  };
  await tabTo(/Print PDF|E-book|Word|OpenDocument|Markdown|Plain text/);
  for (const _ of EXPORT_FORMATS) if (!(await format('Plain text').isChecked())) await page.keyboard.press('ArrowDown');
  await tabTo(/Include title page/);
  await page.keyboard.press('Space');
  await program.answerDialog(join(program.documents, 'Keys.txt'));
  await tabTo(/^Export…$/);
  await page.keyboard.press('Enter');
  await notice('Keys.txt').waitFor();
  await tabTo(/^Show in folder$/);
  await page.keyboard.press('Enter');
  const exported = await readFile(join(program.documents, 'Keys.txt'), 'utf8');
  assert.match(exported, /^Harbour #2\r\n.+\r\nCopyright/, 'without the title page it begins with the copyright page');
  await program.hasShown(join(program.documents, 'Keys.txt'));
});

test('everyone can use the dialog, for each format and in a dark scheme, too', async () => {
  await open();
  for (const scheme of ['marrowleaf', 'lamplight']) {
    await showScheme(page, scheme);
    for (const { label } of EXPORT_FORMATS) {
      if ((await format(label).count()) === 0) continue;
      await format(label).check({ force: true });
      await checkAccess(page, '.modal');
    }
  }
});

test('what the writer says of a picture on the way stands in the e-book, and its questions are for everyone', async () => {
  const describe = async () => {
    await open();
    await format('E-book').check({ force: true });
    await exportButton.click();
    await page.getByRole('dialog', { name: 'Pictures without descriptions' }).waitFor();
    await checkBothSchemes(page, '.modal');
    await page.keyboard.press('Enter');
  };
  await describe();
  const descriptions = page.getByRole('dialog', { name: 'Picture descriptions' });
  await descriptions.getByRole('textbox').first().fill('The way "out"');
  await reload(); // as a crash does
  await describe();
  await page.waitForFunction(() => [...document.querySelectorAll('textarea')].some(({ value }) => /way/.test(value)));
  await checkBothSchemes(page, '.modal');
  await page.close({ runBeforeUnload: true }); // by a slip
  await page.getByText('the picture descriptions that you are writing').waitFor();
  await page.getByRole('button', { name: 'Stay' }).click();
  await program.answerDialog(join(program.documents, 'Described.epub'));
  await descriptions.getByRole('button', { name: 'Save and export' }).click();
  await notice('Described.epub').waitFor();
  const files = await unzipped([await readFile(join(program.documents, 'Described.epub'))]);
  assert.match([...files.values()].join(), /alt="The way &quot;out&quot;"/);
});

test('a chapter that another program has changed meanwhile is settled before it is exported', async () => {
  const file = join(book, `chapters/${CHAPTERS.afterword}.md`);
  await page.getByRole('button', { name: 'Continue writing' }).first().click();
  await page
    .locator('.rail')
    .getByRole('button', { name: /Afterword/ })
    .first()
    .click();
  const text = page.getByRole('textbox', { name: 'Chapter text' });
  await text.getByText('The harbour is gone').click();
  await page.keyboard.type('MINE');
  await writeFile(file, 'THEIRS\n');
  await page.getByRole('button', { name: 'Keep my version' }).waitFor();

  const exportText = async () => {
    await open();
    await format('Plain text').check({ force: true });
    await program.answerDialog(join(program.documents, 'Settled.txt'));
    await exportButton.click();
  };
  await exportText();
  await notice(/^Nothing was exported, because this is not saved in the book: your last edits in/).waitFor();
  assert.ok(!(await readdir(program.documents)).includes('Settled.txt'));
  await dialog.getByRole('button', { name: 'Cancel' }).click();

  await page.getByRole('button', { name: 'Keep my version' }).click();
  await page.getByText(/^Saved \d/).waitFor();
  await exportText();
  await notice('Settled.txt').waitFor();
  const exported = await readFile(join(program.documents, 'Settled.txt'), 'utf8');
  assert.ok(exported.includes('MINE') && !exported.includes('THEIRS'));
});

test('a slider can be dragged from where it has just been pressed', async () => {
  await open();
  await format('Print PDF').check({ force: true });
  const slider = dialog.getByRole('slider').first();
  for (const section of await dialog.locator('[aria-expanded=false]').all())
    if (!(await slider.isVisible())) await section.click();
  await slider.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await slider.boundingBox())!;
  await page.mouse.click(x + width * 0.3, y + height / 2);
  const pressed = Number(await slider.inputValue());
  await page.mouse.down();
  await page.mouse.move(x + width * 0.8, y + height / 2);
  await page.mouse.up();
  assert.ok(Number(await slider.inputValue()) > pressed);
});
