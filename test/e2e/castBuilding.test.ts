import assert from 'node:assert/strict';
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import sharp from 'sharp';
import { AiServices, keyOf } from '../ai/services.ts';
import { person } from '../main/characters/cast.ts';
import { castAnswer, NAMES, nineChapters, subjectOf } from '../main/characters/castWriter.ts';
import { snapshot } from '../main/library/shelf.ts';
import { checkBothSchemes } from './axe.ts';
import { press, pressEnterTwice, tabTo } from './keyboard.ts';
import { startProgram } from './program.ts';

const services = await AiServices.start();
const LOOKS = { 'Portrait likeness': 'Forty, weather-dark, a flat cap.', Quirks: 'She whistles at the gauge.' };
const program = await startProgram({
  books: { ...nineChapters('Two', 'two'), 'Two/characters/anna.md': person('anna', 'Anna', LOOKS) } as never,
  env: { MARROWLEAF_AI_HOSTS: services.hosts, NODE_OPTIONS: '--import=./test/e2e/fullDisk.ts' },
});
after(async () => {
  await program[Symbol.asyncDispose]();
  await services[Symbol.asyncDispose]();
});
const folder = join(program.bookshelf, 'Two');
/** The book's files without the copies that are kept of them, and the prompts that come once its cast is open. */
const bookFiles = async () =>
  Object.fromEntries(Object.entries(await snapshot(folder)).filter(([path]) => !/^prompts\/|\.versions\//.test(path)));
const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true });
const dialog = (name: string | RegExp) => program.page.getByRole('dialog', { name });
const notice = (words: string | RegExp) => program.page.getByText(words).first().waitFor();

/** What the AI was asked about, and how many of its next questions it answers; then it says nothing any more. */
const asked: string[] = [];
let answers = 0;
let silence = Promise.withResolvers<void>();
services.say = async (system, user) => {
  const words = (messages: string) =>
    JSON.parse(messages)
      .map(({ content }: { content: string }) => content)
      .join('\n');
  const question = { system: words(system), user: words(user) };
  asked.push(subjectOf(question));
  if (answers-- <= 0) await silence.promise;
  return { content: castAnswer(question) };
};

async function openCast() {
  await button('Continue writing').click();
  await button('Characters').click();
  await button('Build with AI').first().click();
  await dialog('Build the cast with AI').waitFor();
}
/** The program is killed as soon as it waits for an answer that does not come. It asks when it has saved the last one. */
async function killWhileAsking(questions: number) {
  for (const late = performance.now() + 60_000; asked.length < questions; await program.page.waitForTimeout(20))
    assert.ok(performance.now() < late, asked.join());
  program.process.kill('SIGKILL');
  await program.ended();
  silence.resolve();
  silence = Promise.withResolvers();
  asked.length = 0;
  await program.start();
  await openCast();
}

test('a cast is read out of a novel, through two kills, and nothing is there that the writer has not chosen', async () => {
  const providers = Object.fromEntries(['openai', 'google', 'xai'].map((id) => [id, { apiKey: keyOf(id as never) }]));
  await program.invoke('settings:save', { encryptApiKeys: false, providers });
  await program.invoke('offline:set', 'normal'); // the window reads its settings anew
  await openCast();
  await button('Close').last().click();
  const before = await bookFiles();
  await button('Build with AI').click();

  answers = 3;
  await button('Send about 54 words to OpenAI (ChatGPT)').click();
  await killWhileAsking(4);
  answers = 6 + 4;
  await button('Send about 36 words to OpenAI (ChatGPT)').click();
  await killWhileAsking(6 + 4 + 3);
  answers = 100;
  await button('Write the entries again').click();
  await notice('Done: 10 entries written.');
  assert.equal(asked.length, 6, 'only what was not answered before');
  assert.deepEqual(await bookFiles(), before);

  await button('Review 10 entries').click();
  const review = dialog('Import from OpenAI (ChatGPT), gpt-5.4-mini');
  await review.getByText('9 new characters, 1 entry to add to.').waitFor();
  await checkBothSchemes(program.page, '.modal');
  await review.getByLabel('Import Jack').uncheck();
  await review.getByLabel('Importance of Bert').selectOption('Principal');
  await review.getByLabel('Add the AI’s text below yours').check();
  await review.getByRole('button', { name: 'Import', exact: true }).click();
  await notice('Added 8 characters and updated 1 entry.');
  const now = await bookFiles();
  const added = NAMES.slice(0, -1).map((name) => `characters/${name.toLowerCase()}.md`);
  const changed = Object.keys({ ...before, ...now }).filter((path) => now[path] !== before[path]);
  assert.deepEqual(changed.sort(), ['characters/anna.md', ...added, 'notes/pov.md'].sort());
  assert.equal(now['characters/anna.md']!.replace('Anna hums.\n\n', ''), before['characters/anna.md']);
  assert.match(await readFile(join(folder, 'characters/bert.md'), 'utf8'), /^importance: principal$/m);
});

test('switching AI off ends a run, and the dialog says so', async () => {
  await button('Build with AI').click();
  await button('Start over').click();
  await dialog('Start over?').getByRole('button', { name: 'Start over' }).click();
  await checkBothSchemes(program.page, '.modal');
  asked.length = 0;
  answers = 1;
  await button(/^Send about/).click();
  await notice(/Reading Two: Chapter 2 \(2 of 9\)/);
  await program.invoke('offline:set', 'noai');
  await notice('Stopped. What was read and written so far is kept');
  silence.resolve();
  await button(/^Send about 48 words/).waitFor();
  assert.equal(asked.length, 2);
  await program.invoke('offline:set', 'normal');
});

test('a chat AI gets a file and a prompt that names it, and its pasted reply is reviewed', async () => {
  const { page } = program;
  await page.getByRole('tab', { name: 'AI on this computer' }).click();
  await checkBothSchemes(page, '.modal');
  await page.getByRole('tab', { name: 'Chat AI on the web' }).click();
  await page.getByLabel('First chapter').selectOption({ index: 3 });
  await page.getByText('42 words, with the 9 entries already here.').waitFor();
  const file = join(program.documents, 'mine.txt');
  await program.answerDialog(file);
  await button('Save the file…').click();
  await button('Show the prompt').click();
  assert.match(await page.getByLabel('The prompt').inputValue(), /`mine\.txt` holds/);
  await checkBothSchemes(page, '.modal');
  await page.getByLabel('Last chapter').selectOption({ index: 1 });
  assert.ok(await button('Copy the prompt').isDisabled(), 'it belongs to another file');
  assert.ok(await button('Save the file…').isDisabled(), 'the last chapter comes before the first');
  const people = ['Kate', 'Liam'].map((name) => `=== characters/${name}.md ===\n${person(name.toLowerCase(), name)}`);
  await page.getByLabel('The AI’s reply').fill(people.join('\n'));
  await button('Import the reply').click();
  const review = dialog('Import from the reply');
  await review.getByText('Ask the AI to continue').waitFor();
  await review.getByLabel('Import Liam').uncheck();
  await review.getByLabel('Importance of Kate').selectOption('Principal');
  const full = join(program.documents, 'full');
  await writeFile(full, '');
  await review.getByRole('button', { name: 'Import', exact: true }).click();
  await notice('Nothing changed. Not saved: Kate: The disk is full.');
  await rm(full);
  await review.getByRole('button', { name: 'Import', exact: true }).click(); // all is chosen as it was
  await notice('Added 1 character.');
  assert.match(await readFile(join(folder, 'characters/kate.md'), 'utf8'), /^importance: principal$/m);
  await page.getByRole('button', { name: 'Kate' }).waitFor();
});

test('a sheet comes in, but for whom the cast has already', async () => {
  const { page } = program;
  const file = join(program.documents, 'People.md');
  await writeFile(file, '# The river\n\n## Jory Trewin\n\nA ferryman.\n\n## Anna\n\nSomebody else.\n');
  await program.answerDialog(file);
  await button('Import').click();
  const review = dialog('Import People.md');
  await review.getByText('Found 2 characters.').waitFor();
  assert.equal(await review.getByLabel('Import Anna').isChecked(), false);
  await checkBothSchemes(page, '.modal');
  await review.getByLabel('Importance of Jory Trewin').selectOption('Supporting');
  await review.getByRole('button', { name: 'Import 1 character' }).click();
  await notice('Imported 1 character.');
  assert.match(await readFile(join(folder, 'characters/jory-trewin.md'), 'utf8'), /^importance: supporting$/m);
});

test('each service draws a portrait, which is kept when the writer says so', async () => {
  const { page } = program;
  const stored = async () => (await readdir(join(folder, 'characters'))).filter((name) => name.endsWith('.jpg'));
  await page.getByRole('button', { name: 'Anna', exact: true }).click();
  await button('Portraits').click();
  const portraits = dialog('Anna: portraits');
  const size = { width: 300, height: 400, channels: 3 } as const;
  for (const [service, background] of [
    ['Google (Gemini)', '#a33'],
    ['xAI (Grok)', '#3a3'],
    ['OpenAI (ChatGPT)', '#33a'],
  ] as const) {
    services.picture = await sharp({ create: { ...size, background } })
      .png()
      .toBuffer();
    await portraits.getByLabel('Image service').selectOption(service);
    await button(/^Make portrait with/).click();
    await portraits.getByText(`Made by ${service}.`).waitFor();
    if (service !== 'OpenAI (ChatGPT)') await button('Discard').click();
  }
  assert.deepEqual(await stored(), []);
  await checkBothSchemes(page, '.modal');
  services.fail('openai', {
    status: 400,
    body: { error: { message: `Our safety system said no. ${keyOf('openai')}` } },
  });
  await button('Try again').click();
  await portraits.getByText('turned down this portrait').waitFor();
  assert.doesNotMatch((await portraits.textContent()) + program.log, /-key-0123/);
  await button('Keep').click();
  await notice('Anna’s portrait is saved.');
  assert.deepEqual(await stored(), ['anna.jpg']);
  await portraits.getByLabel('Style for this person').selectOption('Comic book');
  await page.waitForFunction(() =>
    [...document.querySelectorAll('textarea')].some(({ value }) => value.includes('A comic-book portrait')),
  );
  await portraits.getByRole('button', { name: 'Close' }).last().click();
  await page.getByRole('status').getByText('Saved', { exact: true }).waitFor();
  assert.match(await readFile(join(folder, 'characters/anna.md'), 'utf8'), /^portrait-style: comic$/m);
});

test('somebody is added, written about and deleted from the keyboard alone', async () => {
  const { page } = program;
  const { keyboard } = page;
  const file = join(folder, 'characters/mrs-tolley.md');
  const answer = async (question: string, words = '') => {
    await dialog(question).waitFor();
    await checkBothSchemes(page, '.modal');
    if (words) await keyboard.type(words);
    // Once too often: the question does not come again.
    if (question === 'Add a section') await keyboard.press('Enter');
    else await pressEnterTwice(page);
    await dialog(question).waitFor({ state: 'detached' });
  };
  const saved = () => page.getByRole('status').getByText('Saved', { exact: true }).waitFor();

  await page.getByRole('searchbox', { name: 'Search names' }).fill('Anna');
  await press(page, 'New');
  await answer('New character', 'Mrs Tolley');
  await page.getByRole('heading', { name: 'Mrs Tolley' }).waitFor();
  await page.getByRole('navigation').getByRole('button', { name: 'Mrs Tolley' }).waitFor();
  await page.locator(':focus', { hasText: 'New' }).waitFor(); // Enter adds the next one
  await tabTo(page, 'Group');
  await keyboard.type('The parish');
  await tabTo(page, 'Quirks');
  await keyboard.type('Keeps the keys.');
  await press(page, 'Other section…');
  await answer('Add a section', 'The knock');
  await tabTo(page, 'The knock');
  await keyboard.type('Twice, then once.');
  await saved();
  await checkBothSchemes(page, '.cast-screen');

  await press(page, 'Edit as text');
  await tabTo(page, "The entry's file");
  await keyboard.press('Control+End');
  await keyboard.type('Nobody answers.');
  await press(page, 'Edit as form');
  await saved();
  const text = await readFile(file, 'utf8');
  assert.match(text, /^group: The parish$/m);
  assert.match(text, /## Quirks\n\nKeeps the keys\.\n/);
  assert.match(text, /## The knock\n\nTwice, then once\.\s+Nobody answers\.\n$/);

  await press(page, 'Delete this character');
  await answer('Delete Mrs Tolley?');
  await page.getByRole('heading', { name: 'Mrs Tolley' }).waitFor({ state: 'detached' });
  await assert.rejects(readFile(file));
});
