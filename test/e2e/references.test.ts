import assert from 'node:assert/strict';
import { globSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Source } from '../../src/shared/book/types.ts';
import { checkAccess, showScheme } from './axe.ts';
import { pageWaits } from './keyboard.ts';
import { type Program, startProgram } from './program.ts';

const SMITH = {
  id: 'smith2010',
  type: 'book',
  title: 'The Weir',
  author: [{ family: 'Smith' }],
  publisher: 'Tide',
  issued: { 'date-parts': [[2010]] },
};
const JONES = { ...SMITH, id: 'jones', title: 'The Mill', author: [{ family: 'Jones', given: 'Bo' }] };
const BRENMOOR = { ...SMITH, id: 'brenmoor1697', title: 'Of Weirs', author: [{ family: 'Brenmoor' }] };
const TEXT = 'The board was set.[^1] It stood [@smith2010, 4].\n\nThe end.\n\n[^1]: Oak, says [@jones].\n';

const book = (title: string, sources: object[], md: string, references = {}) => ({
  [`${title}/book.json`]: {
    ...{ id: title.toLowerCase(), title, front: [], back: [], references },
    body: ['One', 'Two'].map((title) => ({ type: 'chapter', id: title, title, file: `chapters/${title}.md` })),
  },
  [`${title}/sources.json`]: { version: 1, sources },
  [`${title}/chapters/One.md`]: md,
  [`${title}/chapters/Two.md`]: 'And on.[^1]\n\n[^1]: More.\n',
});

let program: Program;
before(async () => {
  const notes = { notes: true, noteNumbering: 'book', noteMarkers: 'letters' };
  const references = { citations: true, format: 'chicago-author-date', ...notes };
  program = await startProgram({
    books: {
      ...book('Salt', [BRENMOOR], 'Salt [@brenmoor1697].\n'),
      ...book('Weir', [SMITH, JONES], TEXT, references),
    },
    env: { NODE_OPTIONS: '--import=./test/e2e/fullDisk.ts' },
  });
  const { page } = program;
  await page.getByText('Weir').first().click();
  await page.getByLabel('Chapter text').waitFor();
  await page.locator('.cite-text').waitFor();
});
after(() => program[Symbol.asyncDispose]());

const file = (name: string) => join(program.bookshelf, 'Weir', name);
const chapter = () => readFileSync(file('chapters/One.md'), 'utf8');
const sources = (): Source[] => JSON.parse(readFileSync(file('sources.json'), 'utf8')).sources;
const dialog = () => program.page.getByRole('dialog');
async function press(...keys: string[]) {
  for (const key of keys) await program.page.keyboard.press(key);
}
async function save() {
  await press('Control+s');
  await program.page.getByText(/^Saved/).waitFor();
}
const labels = () =>
  program.page.locator('.cite-text').evaluateAll((all) => all.map((one) => (one as HTMLElement).dataset.label));
/** The cursor at the end of the second paragraph's words. */
async function goToEnd() {
  await program.page.getByLabel('Chapter text').focus();
  await pageWaits(program.page, 50); // the editor shows its selection a moment after it got the focus
  await press('Control+End', 'ArrowLeft');
}

test('whoever hears the screen is told which note or citation the next key would delete', async () => {
  await program.page.getByLabel('Chapter text').focus();
  await pageWaits(program.page, 50);
  await press('Control+Home', 'End');
  const said = new Set<unknown>();
  for (const _ of 'set. It stood []') {
    await press('ArrowLeft');
    said.add(await program.page.evaluate("document.querySelector('body > .unseen[role=status]').textContent"));
  }
  assert.deepEqual([...said], ['', 'Citation (Smith 2010, 4)', 'Note a']);
});

test('from the keyboard alone, a source of another book and a new one are cited, changed and deleted', async () => {
  const { page } = program;
  await goToEnd();
  await press('Control+Alt+c');
  await page.keyboard.type('of weirs'); // at once, and still none of it stands in the chapter
  assert.equal(await page.getByPlaceholder('Find a source').inputValue(), 'of weirs');
  await page.getByText('Of Weirs (2010) · Salt').waitFor();
  for (const scheme of ['contrast', 'midnight']) {
    await showScheme(page, scheme);
    await checkAccess(page, '.cite-dialog');
  }
  await press('Tab', 'Tab', 'Enter');
  await page.locator('[role="tab"]:focus').waitFor(); // what was pressed is gone
  await page.getByLabel('Number', { exact: true }).fill('42');
  await page.getByRole('button', { name: 'Add a source to this citation' }).press('Enter');
  await page.getByRole('button', { name: 'New source' }).press('Enter');
  await page.getByRole('button', { name: 'OK', exact: true }).press('Enter');
  await page.getByText('A source needs a title').waitFor();
  await page.getByLabel('Family name').fill('Lanyon');
  await page.getByLabel('Date', { exact: true }).fill('May 1931');
  await dialog().getByText('(Brenmoor 2010, 42; Lanyon 1931)').waitFor();
  await checkAccess(page, '.cite-dialog');
  await page.getByRole('button', { name: 'OK', exact: true }).press('Enter');
  await page.locator('.cite-text').nth(1).waitFor();
  assert.deepEqual(await labels(), ['(Smith 2010, 4)', '(Brenmoor 2010, 42; Lanyon 1931)']);
  await save();
  assert.equal(chapter(), TEXT.replace('end.', 'end[@brenmoor1697, p. 42; @lanyon1931].'));
  assert.deepEqual(
    sources().map(({ id }) => id),
    ['smith2010', 'jones', 'brenmoor1697', 'lanyon1931'],
  );

  await press('ArrowLeft', 'Enter');
  await dialog().getByText('In References').waitFor();
  await checkAccess(page, '.ref-pop, .prose');
  await press('Enter');
  await page.getByLabel('Words before').fill('see; [also]');
  await page.getByRole('button', { name: 'OK', exact: true }).press('Enter');
  await page.keyboard.type(' Yes'); // while the sources are still saved
  await dialog().waitFor({ state: 'detached' });
  await save();
  assert.match(chapter(), /end\[see\\; \\\[also\\\] @brenmoor1697.+\] Yes\./);
  await press('Backspace', 'Backspace', 'Backspace', 'Backspace', 'ArrowLeft');
  await page.locator('.cite-ref.ProseMirror-selectednode').waitFor();
  await page.keyboard.type('x'); // takes nothing away
  await press('Backspace', 'ArrowLeft', 'Enter', 'Tab', 'Enter');
  await page.getByText('Citation deleted').waitFor();
  await save();
  assert.equal(chapter(), TEXT);
});

test('a note and a citation come, change and go in one step each, and undo leads back to the very file', async () => {
  const { page } = program;
  await goToEnd();
  await press('Control+Alt+n');
  await page.getByLabel('Note text').pressSequentially('Oak, then *elm*.');
  await checkAccess(page, '.note-dialog');
  await press('Control+Enter');
  await page.keyboard.type('!');
  await save();
  const withNote = TEXT.replace('end.', 'end[^2]!.').replace('[@jones].\n', '[@jones].\n\n[^2]: Oak, then *elm*.\n');
  assert.equal(chapter(), withNote);

  await page.locator('.note-ref').first().click();
  await dialog().getByText('(Jones 2010)').waitFor();
  await checkAccess(page, '.ref-pop');
  await press('Enter');
  await page.getByLabel('Note text').pressSequentially(' Yes.');
  await press('Control+Enter');
  await dialog().waitFor({ state: 'detached' });
  await save();
  assert.equal(chapter(), withNote.replace('[@jones].', '[@jones]. Yes.'));
  await page.locator('.note-ref').last().click();
  await dialog().getByRole('button', { name: 'Delete' }).click();

  await press('Control+z');
  assert.equal(await page.locator('.note-ref').count(), 2);
  await press('Control+z');
  await save();
  assert.equal(chapter(), withNote);
  await press('Control+z', 'Control+z');
  await save();
  assert.equal(chapter(), TEXT);

  await goToEnd();
  await press('Control+Alt+c');
  await dialog().getByRole('button', { name: 'Jones, The Mill' }).click();
  await page.getByRole('button', { name: 'OK', exact: true }).press('Enter');
  await dialog().waitFor({ state: 'detached' });
  await press('ArrowLeft', 'Enter', 'Enter');
  const ok = page.getByRole('button', { name: 'OK', exact: true });
  await page.getByLabel('Title', { exact: true }).fill('The Old Mill');
  await ok.press('Enter');
  await page.getByText('Jones, The Mill (2010) is also cited in one other place').waitFor();
  await press('Escape');
  await ok.and(page.locator(':focus')).waitFor();
  await page.getByLabel('Title', { exact: true }).fill('The Mill');
  await page.getByLabel('Number', { exact: true }).fill('7');
  await ok.press('Enter');
  await dialog().waitFor({ state: 'detached' });
  await press('ArrowLeft', 'Enter', 'Tab', 'Enter');
  await page.getByText('Citation deleted').last().waitFor();
  for (const written of ['end[@jones, p. 7].', 'end[@jones].', 'end.']) {
    await press('Control+z');
    await save();
    assert.equal(chapter(), TEXT.replace('end.', written));
  }
});

test('what is typed on while a citation cannot be saved stands in the chapter once its dialog is gone', async () => {
  const { page } = program;
  const full = join(program.documents, 'full');
  const ok = page.getByRole('button', { name: 'OK', exact: true });
  const cancel = dialog().getByRole('button', { name: 'Cancel' });
  for (const [answer, cited] of [[cancel, ''] as const, [ok, '[@jones]'] as const]) {
    await goToEnd();
    await press('Control+Shift+ArrowLeft'); // what is selected stays
    await press('Control+Alt+c');
    await dialog().getByRole('button', { name: 'Jones, The Mill' }).click();
    writeFileSync(full, '');
    await ok.focus();
    await ok.evaluate((button: HTMLElement) => {
      button.click();
      for (const key of ' so') button.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    });
    const notices = page.locator('.notice').filter({ hasText: 'disk is full' });
    await notices.first().waitFor();
    // Or the second round would take this one for its own.
    while (await notices.count()) await notices.first().getByLabel('Dismiss').click();
    rmSync(full);
    await answer.focus();
    await press('Enter');
    await dialog().waitFor({ state: 'detached' });
    await save();
    assert.equal(chapter(), TEXT.replace('end.', `end${cited} so.`));
    await press('Backspace', 'Backspace', 'Backspace');
  }
  await press('Backspace');
  await save();
  assert.equal(chapter(), TEXT);
});

test('what another program does to the sources while the dialog is open is there afterwards, beside the writer’s', async () => {
  const { page } = program;
  await page.locator('.cite-ref').first().click();
  await dialog().getByRole('button', { name: 'Edit' }).click();
  await page.getByLabel('Title', { exact: true }).fill('The Old Weir');
  await page.getByRole('button', { name: 'Add a source to this citation' }).click();
  await page.getByRole('button', { name: 'New source' }).press('Enter'); // it moves while the preview comes
  await page.getByLabel('Family name').fill('Varnock');
  const others = sources()
    .filter(({ id }) => id !== 'lanyon1931')
    .map((source) => (source.id === 'brenmoor1697' ? { ...source, publisher: 'Marchbank' } : source));
  const theirs = { ...SMITH, id: 'varnock', author: [{ family: 'Varnock' }], title: 'Another work' };
  writeFileSync(file('sources.json'), JSON.stringify({ version: 1, sources: [...others, theirs] }));
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await dialog().waitFor({ state: 'detached' });
  const found = Object.fromEntries(sources().map(({ id, title, publisher }) => [id, `${title} ${publisher}`]));
  assert.deepEqual(found, {
    smith2010: 'The Old Weir Tide',
    jones: 'The Mill Tide',
    brenmoor1697: 'Of Weirs Marchbank',
    varnock: 'Another work Tide',
    varnockb: 'undefined undefined',
  });
  await save();
  assert.match(chapter(), /\[@smith2010, 4; @varnockb\]/);
});

test('a note goes where its sentence is by then; when that is gone it is refused, and can be copied', async () => {
  const { page } = program;
  const replaceChapter = (md: string) => {
    writeFileSync(file('One.new'), md);
    renameSync(file('One.new'), file('chapters/One.md')); // in one step, or it may be read before it is written whole
  };
  const startNote = async () => {
    await goToEnd();
    await press('Control+Alt+n');
    await page.getByLabel('Note text').pressSequentially('Do not lose me.');
  };
  await startNote();
  replaceChapter(chapter().replace('It stood', 'It still stood').replace('The end.', 'The very end.'));
  await page.getByText('The very end.').waitFor();
  await press('Control+Enter');
  await dialog().waitFor({ state: 'detached' });
  await save();
  assert.match(chapter(), /It still stood.*The very end\[\^2\]\..*\[\^2\]: Do not lose me\./s);
  await press('Control+z');
  await save();

  await startNote();
  const changed = chapter().replace('The very end.\n\n', '');
  replaceChapter(changed);
  await page.getByText('The very end.').waitFor({ state: 'detached' });
  await press('Control+Enter');
  await page.getByText('The chapter changed while you wrote the note').waitFor();
  assert.equal(await page.getByLabel('Note text').textContent(), 'Do not lose me.');
  await dialog().getByRole('button', { name: 'Cancel' }).click();
  assert.equal(chapter(), changed);
});

test('a note that takes its time is copied while it is written', async () => {
  const { page } = program;
  await goToEnd();
  await page.evaluate(() => {
    const { setTimeout } = window;
    const soon = (wait: number) => (wait === 60_000 ? 100 : wait); // and a disk still has its time for each copy
    window.setTimeout = ((call: () => void, wait: number) => setTimeout(call, soon(wait))) as typeof setTimeout;
  });
  await press('Control+Alt+n');
  await page.getByLabel('Note text').fill('It took an hour.'); // at once, or one copy begins before the other is made
  const copies = () =>
    globSync('.versions/*--unsaved.md', { cwd: file('') }).map((name) => readFileSync(file(name), 'utf8'));
  while (!copies().includes('It took an hour.\n')) await sleep(50);
  await program.backToShelf();
  await page.getByText('Weir').first().click();
  await page.getByText(/your last edits in a note in .* could not be saved/).waitFor();
});

test('the next chapter goes on with the notes of the one before', async () => {
  const { page } = program;
  await page.locator('.rail').getByText('Two').click();
  await page.getByText('And on.').waitFor();
  assert.equal(await page.locator('.note-ref').getAttribute('data-marker'), 'b');
});

test('a double click on the button that closes a dialog selects no word beneath it', async () => {
  const { page } = program;
  await press('Control+End');
  await page.keyboard.insertText(` ${'word '.repeat(1500)}`);
  await press('Control+Alt+n');
  await page.keyboard.type('Oak.');
  await page.getByRole('button', { name: 'OK', exact: true }).dblclick();
  await dialog().waitFor({ state: 'detached' });
  assert.equal(await page.evaluate(() => String(getSelection())), '');
  await page.getByLabel('Chapter text').locator('p').last().dblclick();
  assert.equal(await page.evaluate(() => String(getSelection()).trim()), 'word');
});

test('a passage brings its sources along into another book', async () => {
  const { page } = program;
  await page.locator('.rail').getByText('One').click();
  await page.getByText('The board was set.').click();
  await press('Control+a');
  await press('Control+c');
  await page.getByRole('button', { name: 'Bookshelf' }).click();
  await page.getByRole('article', { name: 'Salt' }).locator('.stand').click();
  await page.getByTitle(/Of Weirs/).waitFor(); // its own sources are known
  await page.getByLabel('Chapter text').press('Control+v');
  await press('Control+s');
  await page.getByText(/^Saved \d/).waitFor();
  const salt = (path: string) => readFileSync(join(program.bookshelf, 'Salt', path), 'utf8');
  assert.match(salt('chapters/One.md'), /\[@jones/);
  const { sources }: { sources: Source[] } = JSON.parse(salt('sources.json'));
  assert.ok(['jones', 'brenmoor1697'].every((key) => sources.some(({ id }) => id === key)));
});
