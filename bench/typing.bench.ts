import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { newEntryText } from '../src/shared/characters/entry.ts';
import { unknownNames } from '../src/shared/characters/names.ts';
import { type Program, startProgram } from '../test/e2e/program.ts';
import { citedText, manySources } from '../test/fixtures/citedBook.ts';
import { novel } from '../test/fixtures/novel.ts';
import { compareTyping } from './compareTyping.ts';

const WORDS = 10_000;
const COMMENTS = 50;
const FINDINGS = 120;
const PASSAGES = 300;
const PEOPLE = 200;
const REFERENCES = 300;
const CITATIONS = 2000;
const SOURCES = 400;

/** The start of a real novel in one chapter, as paragraphs. */
function longChapter(): string[] {
  const paragraphs = Object.values(novel(0.3).paragraphs).flat();
  let words = 0;
  const end = paragraphs.findIndex((paragraph) => {
    words += paragraph.split(' ').length;
    return words >= WORDS;
  });
  return paragraphs.slice(0, end + 1);
}

/** A comment on the beginning of every few paragraphs: the side panel opens with them. */
const commentsOn = (paragraphs: string[]) =>
  Array.from({ length: COMMENTS }, (_, at) => ({
    id: `n${at}`,
    quote: paragraphs[Math.floor((at * paragraphs.length) / COMMENTS)]!.match(/\w[\w ]*/)![0],
    text: 'Is this said twice?',
  }));

/** So many stretches of the text, spread over it. */
const stretches = (paragraphs: string[], count: number, length: number): string[] => {
  const text = paragraphs.flatMap((paragraph) => paragraph.match(new RegExp(`.{1,${length}}`, 'g'))!);
  return Array.from({ length: count }, (_, at) => text[Math.floor((at * text.length) / count)]!);
};

/** What AI has to say of the chapter: a review with findings, and passages that a detector judged. */
const judgedBy = (paragraphs: string[]) => ({
  run: {
    ...{ status: 'done', providerName: 'A', provider: 'a', model: 'm', scope: 'chapter', checks: ['grammar'], from: 0 },
    ...{ review: '', truncated: false, date: '2026-07-04T10:00:00.000Z' },
    issues: stretches(paragraphs, FINDINGS, 30).map((quote, at) => ({
      ...{ id: `i${at}`, category: 'grammar', severity: 'low', quote },
      ...{ problem: 'Is this said twice?', suggestion: 'No.' },
    })),
  },
  check: {
    ...{ detector: 'pangram', detectorName: 'Pangram', aiPercent: 40, metric: 'share', scope: 'chapter' },
    ...{ words: WORDS, highlighted: PASSAGES, date: '2026-07-04T10:00:00.000Z' },
    passages: stretches(paragraphs, PASSAGES, 60).map((quote) => ({ quote, prefix: '', suffix: '', label: 'AI' })),
  },
});

/** An entry for everybody whom the chapter names, and for others up to the number of people. */
function castOf(paragraphs: string[]): Record<string, string> {
  const named = unknownNames(paragraphs, null, { limit: PEOPLE }).map(({ name }) => name);
  const names = [...named, ...Array.from({ length: PEOPLE }, (_, at) => `Somebody ${at}`)].slice(0, PEOPLE);
  return Object.fromEntries(
    names.map((name, at) => [`Whale/characters/p${at}.md`, newEntryText({ id: `p${at}`, name })]),
  );
}

/** The chapter with a note and a citation after every few words, in a book with many more. */
function citedBook(paragraphs: string[]): Record<string, string> {
  const words = paragraphs.join('\n\n').split(' ');
  const every = Math.floor(words.length / REFERENCES);
  const text = words.map((word, n) => {
    const number = n / every;
    if (!Number.isInteger(number) || number >= REFERENCES) return word;
    return `${word}[^${number}] [@source${number}, p. 4]`;
  });
  const notes = Array.from({ length: REFERENCES }, (_, n) => `[^${n}]: Said the keeper, and *went*.`);
  const others = Array.from({ length: 20 }, (_, n) => ({ ...chapter, id: `c${n}`, file: `chapters/c${n}.md` }));
  const each = (CITATIONS - REFERENCES) / others.length;
  const references = { citations: true, notes: true, format: 'chicago-author-date' };
  const record = { id: '9876543210', title: 'Whale', front: [], body: [chapter, ...others], back: [], references };
  return {
    'Whale/book.json': JSON.stringify(record),
    'Whale/sources.json': JSON.stringify({ version: 1, sources: manySources(SOURCES) }),
    [`Whale/${chapter.file}`]: `${text.join(' ')}\n\n${notes.join('\n\n')}\n`,
    ...Object.fromEntries(others.map(({ file }, n) => [`Whale/${file}`, citedText(each, SOURCES, n * each)])),
  };
}

/** Another program changes the year of a source, and all labels of the book are made anew. */
let year = 2000;
async function changeYear({ bookshelf, page }: Program) {
  const [first, ...others] = manySources(SOURCES);
  const issued = { 'date-parts': [[++year]] };
  const sources = [{ ...first, issued }, ...others];
  await writeFile(join(bookshelf, 'Whale/sources.json'), JSON.stringify({ version: 1, sources }));
  const label = page.locator(`.cite-text[data-label*="${year}"]`).first();
  return async () => (await label.count()) > 0;
}

const paragraphs = longChapter();
const chapter = { type: 'chapter', id: '0123456789', title: 'Loomings', file: 'chapters/loomings--0123456789.md' };
const book = {
  'Whale/book.json': JSON.stringify({ id: '9876543210', title: 'Whale', front: [], body: [chapter], back: [] }),
  [`Whale/${chapter.file}`]: `${paragraphs.join('\n\n')}\n`,
};
const comments = { 'Whale/.notes.json': JSON.stringify({ [chapter.id]: commentsOn(paragraphs) }) };
const { run, check } = judgedBy(paragraphs);
const judgements = {
  'Whale/.ai-editor.json': JSON.stringify({ [chapter.id]: run }),
  'Whale/.ai-checks.json': JSON.stringify({ [chapter.id]: check }),
};
await measure('', book);
await measure(` with ${COMMENTS} comments`, { ...book, ...comments }, remarks(COMMENTS));
await measure(
  ` with ${FINDINGS} findings and ${PASSAGES} judged passages`,
  { ...book, ...judgements },
  remarks(FINDINGS),
);
await measure(` with ${PEOPLE} people and their tab`, { ...book, ...castOf(paragraphs) }, showCast);
await measure(
  ` with ${REFERENCES} notes and citations, while the labels of ${CITATIONS} are made`,
  citedBook(paragraphs),
  undefined,
  changeYear,
);
await measure(' with its misspellings and their tab', book, showSpelling, typeOn);
const all = { ...book, ...comments, ...judgements, ...castOf(paragraphs) };
await measure(' with comments, findings, people, misspellings and a search', all, showAll, typeOn);

/** The side panel opens with so many remarks, of which it draws those that are in sight. */
function remarks(count: number) {
  return async (page: Page) => {
    await page.locator('.side .tab > :is(.count, .badge)', { hasText: `${count}` }).waitFor();
    await page.locator('.remark').first().waitFor();
  };
}

async function showCast(page: Page): Promise<void> {
  await page.locator('.char-name').first().waitFor();
  await page.getByTitle('Show the characters in this chapter').click();
  await page.locator('.named').nth(20).waitFor();
}

async function showSpelling(page: Page): Promise<void> {
  await page.locator('.spell-err').first().waitFor();
  await page.getByLabel('Chapter text').press('F7');
  await page.getByText(/possible misspellings/).waitFor();
}

async function showAll(page: Page): Promise<void> {
  await remarks(COMMENTS)(page);
  for (const layer of ['.sn-hl', '.char-name', '.spell-err']) await page.locator(layer).first().waitFor();
  await page.getByLabel('Chapter text').press('Control+f');
  await page.getByLabel('Find', { exact: true }).fill('the');
  await page.keyboard.press('Enter');
  await page.getByText(/^\d+ \/ [6-9]\d\d$/).waitFor(); // as many matches
}

/** The spelling is looked at in a pause, or after four seconds without one. */
async function typeOn() {
  const end = performance.now() + 4500;
  return async () => performance.now() > end;
}

/**
 * With what lies over the text on the screen. `begin` starts something that goes on while keys are pressed, and answers
 * how to ask whether it is done.
 */
async function measure(
  what: string,
  books: Record<string, string>,
  show?: (page: Page) => Promise<void>,
  begin = async (_program: Program) => async () => true,
): Promise<void> {
  await using program = await startProgram({ books });
  const { page } = program;
  await page.getByRole('button', { name: 'Continue writing' }).last().click();
  await page.locator('.prose p').nth(20).waitFor();
  await show?.(page);

  // The peer: the same words on the same page under the same stylesheets, edited by the browser alone.
  await page.evaluate(() => {
    const plain = document.createElement('div');
    plain.id = 'plain';
    plain.innerHTML =
      '<div class="desk"><article class="sheet"><div class="prose" contenteditable="true"></div></article></div>';
    const text = plain.querySelector('.prose')!;
    for (const paragraph of document.querySelectorAll('#root .prose p')) {
      const copy = document.createElement('p');
      copy.textContent = paragraph.textContent;
      text.append(copy);
    }
    plain.style.cssText = 'display: none; height: 100vh';
    document.body.append(plain);
  });

  const showSide = (side: 'ours' | 'plain') =>
    page.evaluate((side) => {
      const root = document.querySelector<HTMLElement>('#root')!;
      const plain = document.querySelector<HTMLElement>('#plain')!;
      root.style.display = side === 'ours' ? '' : 'none';
      plain.style.display = side === 'ours' ? 'none' : 'flex';
      const text = (side === 'ours' ? root : plain).querySelector<HTMLElement>('.prose')!;
      const middle = text.children[text.children.length >> 1]!;
      text.focus();
      const words = document.createTreeWalker(middle, NodeFilter.SHOW_TEXT); // also inside what is highlighted
      while (words.nextNode());
      getSelection()!.collapse(words.currentNode, Math.min(20, words.currentNode.textContent!.length));
      middle.scrollIntoView({ block: 'center' });
    }, side);
  const name = `a key in a chapter of ${WORDS} words${what} / on a plain page`;
  await compareTyping(name, page, showSide, () => begin(program));
}
