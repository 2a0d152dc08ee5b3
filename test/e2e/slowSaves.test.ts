import assert from 'node:assert/strict';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import sharp from 'sharp';
import { person } from '../main/characters/cast.ts';
import { startProgram } from './program.ts';

const program = await startProgram({
  env: { NODE_OPTIONS: '--import=./test/e2e/heldDisk.ts' },
  books: {
    'Weir/One.md': 'The first one.\n',
    'Weir/Two.md': 'The second one.\n',
    'Weir/characters/emil.md': person('emil', 'Emil', { Quirks: 'Hums.' }),
    'Weir/characters/cleo.md': person('cleo', 'Cleo'),
  },
});
const held = join(program.documents, 'held');
after(async () => {
  await rm(held, { force: true });
  await program[Symbol.asyncDispose]();
});
const { page } = program;
const button = (name: string | RegExp) => page.getByRole('button', { name }).first();
const text = (name: string) => page.getByRole('textbox', { name, exact: true });

test('who turns away from a page of the cast while it is saved comes back to all that they typed', async () => {
  await button('Continue writing').click();
  await page.getByText('The first one.').waitFor();
  await page.locator('.rail').getByText('Two', { exact: true }).click();
  await page.getByText('The second one.').waitFor();
  await button('Characters').click();
  for (const [name, field, typed] of [
    [/^Emil/, 'Quirks', ' Whistles.'],
    ['Rulings', 'Rulings', ' No magic.'],
  ] as const) {
    await button(name).click();
    await text(field).press('Control+End');
    await writeFile(held, '');
    await page.keyboard.type(typed);
    await button(/^Cleo/).click();
    await page.getByRole('heading', { name: 'Cleo', level: 1 }).waitFor();
    await button(name).click();
    await text(field).press('Control+End');
    await page.keyboard.type(' And on.');
    assert.match(await text(field).inputValue(), new RegExp(`${typed} And on.$`));
    await rm(held);
    await page.getByRole('status').getByText('Saved', { exact: true }).waitFor();
    assert.match(await text(field).inputValue(), new RegExp(`${typed} And on.$`));
  }
  await button('Weir').click();
  await page.getByText('The second one.').waitFor(); // the chapter that they came from
});

test('a save closes its own dialog, and none that was opened since', async () => {
  const autosave = page.getByLabel('Autosave after (seconds)');
  await page.keyboard.press('Control+,');
  await autosave.fill('7');
  await writeFile(held, '');
  await button('Save settings').click();
  await button('Cancel').click();
  await page.keyboard.press('Control+,');
  await autosave.fill('8');
  await rm(held);
  await page.getByText('Settings saved.').waitFor();
  assert.equal(await autosave.inputValue(), '8');
});

test('whoever closes the window over an album need not wait for it, and loses no word', async () => {
  await page.keyboard.press('Escape');
  await button('Discard changes').click(); // of the settings
  await page.getByLabel('Chapter text').press('Control+End');
  const buffer = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'blue' } })
    .png()
    .toBuffer();
  const album = ['a.png', 'b.png'].map((name) => ({ name, mimeType: 'image/png', buffer }));
  await writeFile(held, '');
  await page.locator('input[type="file"]').setInputFiles(album);
  await page.keyboard.type(' And on.');
  await page.close({ runBeforeUnload: true });
  await button('Don’t wait').waitFor();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Space');
  await rm(held);
  await program.ended();
  assert.equal(await readFile(join(program.bookshelf, 'Weir/Two.md'), 'utf8'), 'The second one. And on.\n');
});
