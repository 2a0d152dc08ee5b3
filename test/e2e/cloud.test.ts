import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { startGoogle } from '../cloud/google.ts';
import { computer } from '../main/cloud/computers.ts';
import { checkAccess } from './axe.ts';
import { focused, keysAreHeard, press, tabTo } from './keyboard.ts';
import { startProgram } from './program.ts';

const PASSWORD = 'the heron stands';
const ONE = 'Tide/chapters/one.md';
const chapter = (id: string) => ({ type: 'chapter', id, title: `Chapter ${id}`, file: `chapters/${id}.md` });

test('two computers, one bookshelf', async (t) => {
  await using google = await startGoogle();
  await using program = await startProgram({
    books: {
      'Tide/book.json': { id: 'b000000001', title: 'Tide', body: [chapter('one'), chapter('two')] },
      [ONE]: 'The sea was loud.\n',
      'Tide/chapters/two.md': 'The shore was not.\n',
    },
    files: {
      'Tallowmark.config/settings.xml':
        '<TallowmarkSettings><General><AutosaveSeconds>1</AutosaveSeconds></General></TallowmarkSettings>',
    },
    env: { MARROWLEAF_GOOGLE_URL: google.url, MARROWLEAF_GOOGLE_CLIENT_ID: 'app', MARROWLEAF_CLOUD_IDLE_MS: '500' },
  });
  const { page } = program;
  await page.emulateMedia({ reducedMotion: 'reduce' }); // colours are checked as they will stay
  const here = () => readFile(join(program.bookshelf, ONE), 'utf8');
  const laptop = await computer(t, 'Ada’s laptop', google.services);
  /** The program sends things up in its own time. */
  const reachesLaptop = async (sentence: string) => {
    const late = performance.now() + 60_000;
    const hasCome = async () => Object.values(await laptop.shelf()).some((text) => text.includes(sentence));
    while (!(await hasCome())) {
      assert.ok(performance.now() < late, `“${sentence}” does not come: ${JSON.stringify(laptop.cloud.status())}`);
      await laptop.cloud.sync();
    }
  };

  const isInTab = () => program.page.evaluate(() => document.activeElement!.closest('[role="tabpanel"]') !== null);

  await t.test('cloud sync is set up by keyboard alone, and the saved recovery key opens it elsewhere', async () => {
    await press(page, 'Settings');
    await tabTo(page, 'General');
    while ((await focused(page)) !== 'Cloud sync') await page.keyboard.press('ArrowDown');
    await press(page, 'Set up cloud sync…');
    const wizard = page.getByRole('dialog', { name: 'Set up cloud sync' });
    await wizard.waitFor();
    await checkAccess(page, '.modal');
    await press(page, 'Connect Google Drive');

    await wizard.getByText('Now choose a sync password.').waitFor();
    await page.keyboard.type(PASSWORD);
    await page.keyboard.press('Tab');
    await page.keyboard.type(PASSWORD);
    await checkAccess(page, '.modal');
    await page.keyboard.press('Enter');

    await wizard.getByText('Your recovery key.').waitFor();
    await checkAccess(page, '.modal');
    const download = page.waitForEvent('download');
    await press(page, 'Save as a file…');
    const saved = await readFile(await (await download).path(), 'utf8');
    await tabTo(page, 'I have saved my recovery key');
    await page.keyboard.press('Space');
    await press(page, 'Start syncing');
    await page.getByText('Cloud sync is on.').waitFor();
    assert.ok(await isInTab());
    await checkAccess(page, '.settings-dialog');
    for (const name of ['Change password…', 'New recovery key…']) {
      await press(page, name);
      await page.getByRole('dialog').nth(1).waitFor();
      await checkAccess(page, '.modal');
      await page.keyboard.press('Escape');
    }

    await laptop.cloud.signIn();
    await laptop.cloud.join({ recoveryKey: /^(?:\w{4}-){7}\w{4}$/m.exec(saved)![0], remember: true });
    assert.equal((await laptop.shelf())[ONE], 'The sea was loud.\n');

    await press(page, 'New recovery key…');
    await page.keyboard.type(PASSWORD);
    await google.delay(30_000);
    await page.keyboard.press('Enter');
    await page.close({ runBeforeUnload: true }); // while the old key is being replaced
    await page.waitForTimeout(500);
    await google.delay(0);
    await page.getByText('• your new recovery key').waitFor();
    await press(page, 'Stay');
    await page.getByText('Your new recovery key.').waitFor();
    await page.mouse.click(5, 5);
    await page.keyboard.press('Escape');
    await press(page, 'Keep editing');
    await page.getByText('Your new recovery key.').waitFor();
    await press(page, 'Done');
    await page.keyboard.press('Escape');
  });

  await t.test('of a chapter that both wrote, the writer is asked once they rest, and keeps both', async () => {
    await page.getByRole('button', { name: 'Continue writing' }).last().click();
    await page.getByRole('textbox', { name: 'Chapter text' }).getByText('loud').click();
    await laptop.put({ [ONE]: 'The sea was loud, and grey.\n' });
    await page.keyboard.press('Control+End');
    await page.keyboard.type(' It is.');
    await laptop.cloud.sync();

    // What is typed while the other version arrives goes into the text, Enter and blanks included.
    const conflict = page.getByRole('dialog', { name: 'Sync conflict' });
    for (const word of 'So they said, all of them, until the evening came'.split(' ')) {
      await page.keyboard.type(`${word} `, { delay: 60 });
      assert.equal(await conflict.count(), 0);
    }
    await page.keyboard.press('Enter');
    await page.keyboard.type('It came.');
    await conflict.getByText('The sea was loud, and grey.').waitFor();
    await conflict.getByText('It came.').waitFor();
    await conflict.getByText('was changed on this computer and on Ada’s laptop before they synced.').waitFor();
    await checkAccess(page, '.modal');
    await keysAreHeard(page);
    await press(page, 'Keep both');
    await conflict.waitFor({ state: 'detached' });
    assert.match(await here(), /until the evening came\n\nIt came\.\n$/);

    await reachesLaptop('It came.');
    await reachesLaptop('The sea was loud, and grey.');
  });

  await t.test('Google falls silent: the window closes in time, and the next start sends what waited', async () => {
    await page.getByRole('textbox', { name: 'Chapter text' }).getByText('It came.').click();
    await google.fail({ how: 'silent', times: Infinity });
    await page.keyboard.press('End');
    await page.keyboard.type(' At last.');
    const closing = program.close(); // which waits for a minute at most
    await page.getByText('Saving your books to Google Drive…').waitFor();
    await closing;
    assert.match(await here(), /At last\.\n$/);

    await google.mend();
    await program.start();
    await reachesLaptop('At last.');
  });

  await t.test('the cloud library is deleted, and the keyboard keeps its place', async () => {
    const { page } = program; // of the second start
    await press(page, 'Settings');
    await tabTo(page, 'General');
    while ((await focused(page)) !== 'Cloud sync') await page.keyboard.press('ArrowDown');
    await press(page, 'Delete cloud library…');
    await press(page, 'Delete cloud library');
    await page.getByText('Your cloud library was deleted').waitFor();
    assert.ok(await isInTab());
    assert.deepEqual(await google.files(), []);
  });
});
