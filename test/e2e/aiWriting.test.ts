import assert from 'node:assert/strict';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { after, test } from 'node:test';
import PDFDocument from 'pdfkit';
import sharp from 'sharp';
import { AiServices, keyOf } from '../ai/services.ts';
import { checkBothSchemes } from './axe.ts';
import { startProgram } from './program.ts';

const picture = await sharp({ create: { width: 60, height: 40, channels: 3, background: '#468' } })
  .png()
  .toBuffer();
const GAUGE = `The river had been talking all night[^1], as rivers do [@lanyon]. Oda lay awake and listened to it go over the weir.

![](images/gauge.png "wrap=none width=40")

She held the lamp out over the rail and read the figure, and then, because it could not be right, read it again.

[^1]: Since the rain.
`;
const PUMP = `The pump house was locked. In summer the children used it for a den, and nobody minded.

Nobody had a key. She broke the smallest pane and put her arm through, as she had seen her brother do. The door gave, and a smell of oil and old water came out to meet her.
`;

const services = await AiServices.start();
const program = await startProgram({
  books: { 'Weir/01 Gauge.md': GAUGE, 'Weir/02 Pump House.md': PUMP, 'Weir/images/gauge.png': picture },
  env: { MARROWLEAF_AI_HOSTS: services.hosts },
});
after(async () => {
  await program[Symbol.asyncDispose]();
  await services[Symbol.asyncDispose]();
});
const text = () => program.page.getByRole('textbox', { name: 'Chapter text' });
const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const dialog = (name: string) => program.page.getByRole('dialog', { name });
const chapter = (name: string) =>
  program.page.getByRole('navigation', { name: 'Chapters' }).getByRole('button', { name }).first();
const stored = (file: string) => readFile(join(program.bookshelf, 'Weir', file), 'utf8').catch(() => '');
async function eventually(holds: () => Promise<boolean>) {
  for (const late = performance.now() + 60_000; !(await holds()); await program.page.waitForTimeout(50))
    assert.ok(performance.now() < late, holds.toString());
}
const openBook = () => program.page.getByRole('article', { name: 'Weir' }).locator('.stand').click();

/** The website's report on a text, one passage for each paragraph. */
async function reportPdf(paragraphs: readonly string[]): Promise<string> {
  const lines = [
    'AI Detection Report',
    'Pangram 3.1',
    'Summary Parts of this text were written by AI. 31.2% of the document AI Generated',
    ...paragraphs.flatMap((words, at) => [
      `${at ? 'Human Written' : 'AI'} ${words.split(/\s+/).length} Words High Confidence`,
      words,
    ]),
  ];
  const file = join(program.documents, 'report.pdf');
  const pdf = new PDFDocument();
  for (const line of lines) pdf.text(line);
  pdf.end();
  await writeFile(file, await buffer(pdf));
  return file;
}

await program.invoke('settings:save', {
  encryptApiKeys: false,
  providers: { anthropic: { apiKey: keyOf('anthropic'), model: '' }, openai: { apiKey: keyOf('openai'), model: '' } },
  detectors: Object.fromEntries(
    (['pangram', 'originality', 'gptzero', 'copyleaks'] as const).map((id) => [
      id,
      { apiKey: keyOf(id), email: 'writer@example.org' },
    ]),
  ),
});
await program.invoke('offline:set', 'normal'); // the window reads its settings anew

test('a passage in other words keeps its note, citation and picture, and one undo brings the old file back', async () => {
  const { page } = program;
  await openBook();
  await text().getByText('The river').waitFor();
  const file = JSON.parse(await stored('book.json')).body[0].file;
  const before = await stored(file);
  services.say = () => ({ content: 'All night the river talked.\n\n1914. A cold year for gauges.' });
  await text().focus();
  await page.keyboard.press('Control+a');
  await button('Rephrase').press('Enter');
  await dialog('Rephrase').getByText('All night the river talked.').waitFor();
  const asked = JSON.stringify(services.requests.at(-1)!.body);
  assert.doesNotMatch(asked, /\[\^|@lanyon|gauge\.png/);
  await checkBothSchemes(program.page, '.modal');
  await button('Replace').press('Enter');
  await dialog('Rephrase').waitFor({ state: 'detached' });
  await page.keyboard.press('Control+s');
  await eventually(async () => (await stored(file)).includes('All night'));
  const after = await stored(file);
  for (const part of ['[^1]:', '[@lanyon]', 'images/gauge.png']) assert.equal(after.split(part).length, 2, part);
  assert.match(after, /^1914\\\. A cold/m);
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+s');
  await eventually(async () => (await stored(file)) === before);
});

test('another program may shorten the chapter while the writer looks at a suggestion: they can try again and lose nothing', async () => {
  const { page } = program;
  const file = JSON.parse(await stored('book.json')).body[0].file;
  const path = join(program.bookshelf, 'Weir', file);
  const before = await stored(file);
  services.say = () => ({ content: 'She read it twice.' });
  await text().getByText('She held the lamp').click({ clickCount: 3 });
  await button('Rephrase').click();
  await dialog('Rephrase').getByText('She read it twice.').waitFor();
  await writeFile(path, 'Short now.\n');
  await text().getByText('Short now.').waitFor();
  services.say = () => ({ content: 'Twice she read it.' });
  await button('Try again').click();
  await dialog('Rephrase').getByText('Twice she read it.').waitFor();
  await button('Replace').click();
  await page.getByText('so it was not replaced').waitFor();
  assert.equal(await text().innerText(), 'Short now.');
  await writeFile(path, before);
  await text().getByText('She held the lamp').waitFor();
});

test('a review goes on while the writer is elsewhere, and is still there after the program was killed', async () => {
  const { page } = program;
  const held = Promise.withResolvers<void>();
  services.say = async () => {
    await held.promise;
    const issue = { category: 'word_use', problem: 'It holds the reader off.', severity: 'high' };
    return {
      content: JSON.stringify({
        review: '**Strengths.** The gauge is a fine antagonist.\n\n- ![x](http://x/y.png) One [link](http://x).',
        issues: [
          { ...issue, quote: 'listened to it go over the weir', suggestion: 'heard it go over the weir' },
          { ...issue, category: 'punctuation', quote: 'read it again', suggestion: '' },
          { ...issue, category: 'spelling', quote: 'words that are not there', suggestion: 'x' },
        ],
      }),
    };
  };
  await button('AI Editor').click();
  await dialog('AI Editor').waitFor();
  await checkBothSchemes(program.page, '.modal');
  await button('Check chapter').press('Enter');
  await page.getByText('Reviewing with').waitFor();
  await chapter('Pump House').click();
  await text().getByText('The pump house').waitFor();
  held.resolve();
  await page.getByText('AI Editor finished').waitFor();
  await page.getByRole('button', { name: /^Open Chapter 1/ }).click();
  await text().locator('.ed-note').first().waitFor();
  assert.deepEqual(await program.textsOf('.ed-note'), ['listened to it go over the weir', 'read it again']);
  await eventually(async () => (await stored('.ai-editor.json')).includes('antagonist'));
  // The writer's other computer has laid a finding aside.
  const reviews = JSON.parse(await stored('.ai-editor.json'));
  Object.values<{ issues: { dismissed?: boolean }[] }>(reviews)[0]!.issues[1]!.dismissed = true;
  await writeFile(join(program.bookshelf, 'Weir/.ai-editor.json'), JSON.stringify(reviews));
  await eventually(async () => (await text().locator('.ed-note').count()) === 1);
  assert.equal(await page.getByText('not found in text').count(), 1);
  program.process.kill('SIGKILL');
  await program.ended();
  await program.start();
  await openBook();
  await chapter('Gauge').click();
  await text().locator('.ed-note').first().waitFor();
  await checkBothSchemes(program.page, '.side');
  // The next card moves up: where "Resolve" was pressed on one without a suggestion, no "Apply" may come.
  const places = await program.page
    .locator('.remark .foot')
    .evaluateAll((feet) => feet.map((foot) => foot.lastElementChild!.getBoundingClientRect().right));
  assert.ok(places.length > 1 && new Set(places).size === 1, places.join());
  await button('Apply').click();
  await text().getByText('heard it go over the weir').waitFor();
  await text().press('Control+z'); // the finding is open again
  await button('Apply').click();
  await text().getByText('heard it go over the weir').waitFor();
  await button('Resolve').press('Enter');
  const tab = program.page.getByRole('tab', { name: 'AI Editor' });
  await tab.and(program.page.locator(':focus')).waitFor(); // the keyboard goes on there
});

test('what would change words that stand in several places is not done for the writer, who is told why', async () => {
  const { page } = program;
  await chapter('Pump House').click();
  await text().getByText('The pump house').waitFor();
  const issue = { category: 'word_use', problem: 'He has a sister.', severity: 'low' };
  const content = JSON.stringify([
    { ...issue, quote: 'her', suggestion: 'his' },
    { ...issue, quote: 'pane', suggestion: 'window' },
  ]);
  services.say = () => ({ content });
  await button('AI Editor').click();
  await button('Check chapter').click();
  const doubtful = page.locator('.remark').filter({ hasText: 'These words stood in several places' });
  for (let visit = 0; visit < 2; visit++) {
    await doubtful.waitFor();
    assert.deepEqual(await program.textsOf('.ed-note'), ['pane', 'her']);
    assert.equal(await doubtful.getByRole('button', { name: 'Apply' }).count(), 0);
    assert.equal(await button('Apply').count(), 1);
    await chapter('Gauge').click();
    await text().getByText('The river').waitFor();
    await chapter('Pump House').click();
  }
  await checkBothSchemes(page, '.side');

  // They put the other one right by hand, and write the word where it belongs.
  await text().locator('.ed-note', { hasText: 'pane' }).dblclick();
  await page.keyboard.type('window');
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' A pane of ice lay on the water.');
  for (const name of ['Gauge', 'Pump House']) await chapter(name).click();
  await doubtful.waitFor();
  await page.getByText('text changed').waitFor();
  assert.deepEqual(await program.textsOf('.ed-note'), ['her']);
  for (const words of ['pane of ice', 'smallest window'])
    while (await text().getByText(words).count()) await text().press('Control+z');
  await button('Delete this review').click();
  await button('Delete review').click();
  await text().locator('.ed-note').first().waitFor({ state: 'detached' });
});

test('all detectors light up the same words, also when the writer types on before them', async () => {
  const { page } = program;
  const flagged = 'In summer the children used it for a den, and nobody minded.';
  services.passages = [flagged];
  await chapter('Pump House').click();
  await text().getByText('The pump house').waitFor();
  for (const detector of ['Originality AI', 'GPTZero', 'Copyleaks', 'Pangram']) {
    await page.getByLabel('AI detector').selectOption(detector);
    await page.getByTitle(`Check the whole chapter with ${detector}`).click();
    await text().focus();
    await page.keyboard.press('Control+Home');
    await page.keyboard.type('Now. ');
    await text().locator(`.pg-hl[title^="${detector}"]`).waitFor();
    assert.deepEqual(await program.textsOf('.pg-hl'), [flagged], detector);
  }
  await eventually(async () => (await stored('.ai-checks.json')).includes(flagged));
  await chapter('Gauge').click();
  await text().locator('.pg-hl').waitFor({ state: 'detached' });
  await chapter('Pump House').click();
  await text().locator('.pg-hl').waitFor();
  assert.deepEqual(await program.textsOf('.pg-hl'), [flagged]);
  const check = page.getByTitle('Check the whole chapter with Pangram');
  const found = Promise.withResolvers<string[]>();
  services.passages = found.promise;
  await check.press('Enter');
  await check.getByText('Checking…').waitFor();
  found.resolve([flagged]);
  await check.and(page.locator(':focus')).waitFor();
  await check.getByText('AI check').waitFor();
  const late = Promise.withResolvers<string[]>();
  services.passages = late.promise;
  await check.click();
  for (const name of ['Gauge', 'Pump House']) await chapter(name).click();
  await text().getByText('The pump house').waitFor();
  await check.getByText('Checking…').waitFor(); // or it would be asked for, and paid for, once more
  late.resolve([flagged]);
  await check.getByText('AI check').waitFor();
  await checkBothSchemes(program.page, '.ai-bar');
  await checkBothSchemes(program.page, '.status');
});

test('a report on the very text of the chapter lights up its passages; a letter less, and it is refused', async () => {
  await button('Import Pangram report').click();
  const report = dialog('Import a Pangram report');
  await report.waitFor();
  const paragraphs = await text().locator('p').allInnerTexts();
  const choose = async (...words: string[]) => {
    await program.answerDialog(await reportPdf(words));
    await button('Choose PDF report…').click();
  };
  await choose(...paragraphs.map((words) => words.replace('smallest', 'smallst')));
  await report.getByText('She broke the smallst pane').waitFor();
  await checkBothSchemes(program.page, '.modal');
  await choose(...paragraphs);
  await report.waitFor({ state: 'detached' });
  await text().locator('.pg-human').first().waitFor();
  assert.deepEqual(await program.textsOf('.pg-hl'), paragraphs);
});

test('switching AI off takes all of it away, and the highlights come back with it', async () => {
  const { page } = program;
  const drawn = () =>
    page.evaluate(`getComputedStyle(document.querySelector('.prose .pg-hl')).boxShadow !== 'none'`) as Promise<boolean>;
  await text().focus();
  await page.keyboard.press('Control+a');
  await button('Rephrase').click();
  await button('Replace').and(page.locator(':enabled')).waitFor();
  await program.invoke('offline:set', 'noai');
  await page.locator('.ai-bar').first().waitFor({ state: 'detached' });
  assert.equal(await drawn(), false);
  assert.equal(await page.getByRole('tab', { name: 'AI Editor' }).count(), 0);
  const heard = services.requests.length;
  await program.invoke('offline:set', 'normal');
  await page.locator('.ai-bar').first().waitFor();
  assert.equal(await drawn(), true);
  assert.equal(await dialog('Rephrase').count(), 0); // it would come up between the writer's keys
  assert.equal(services.requests.length, heard);
});
