import CSL from 'citeproc';
import { cslFor } from '../src/main/references/styles.ts';
import { chapterRefs } from '../src/shared/book/markdown/index.ts';
import { citationsIn } from '../src/shared/references/chapterCitations.ts';
import { cslCitation } from '../src/shared/references/citationEngine.ts';
import { cslItem } from '../src/shared/references/cslItems.ts';
import { startProgram } from '../test/e2e/program.ts';
import { citedText, manySources } from '../test/fixtures/citedBook.ts';
import { compare } from './compare.ts';

const CHAPTERS = 40;
const CITATIONS = 2000;
const SOURCES = 400;
/** How long the editor waits for another change before it formats. */
const DELAY_MS = 150;
const FORMAT = 'chicago-author-date';

const sources = manySources(SOURCES);
const each = CITATIONS / CHAPTERS;
const texts = Array.from({ length: CHAPTERS }, (_, n) => citedText(each, SOURCES, n * each));
const body = texts.map((_, n) => ({
  ...{ type: 'chapter', id: `c${n}`, title: `Chapter ${n}`, file: `chapters/c${n}.md` },
}));
const references = { citations: true, format: FORMAT };
await using program = await startProgram({
  books: {
    'Cited/book.json': JSON.stringify({ id: 'cited', title: 'Cited', front: [], body, back: [], references }),
    'Cited/sources.json': JSON.stringify({ version: 1, sources }),
    ...Object.fromEntries(texts.map((md, n) => [`Cited/chapters/c${n}.md`, md])),
  },
});
const { page } = program;
await page.getByRole('button', { name: 'Continue writing' }).last().click();
await page
  .locator('.cite-text')
  .nth(each - 1)
  .waitFor();

let pageNumber = 1000;
/** Cites a page that nothing else cites; answers the time from OK until the label has been painted. */
async function cite(): Promise<{ took: number }> {
  const number = ++pageNumber;
  await page.getByLabel('Chapter text').focus();
  await page.keyboard.press('Control+End');
  await page.keyboard.press('Control+Alt+c');
  await page.locator('.pick').first().click();
  await page.getByLabel('Number', { exact: true }).fill(String(number));
  await page.locator('.cite-preview').getByText(`${number})`).waitFor();
  const took = await page.evaluate<number>(`new Promise((found) => {
    const start = performance.now();
    const look = () => document.querySelector('.cite-text[data-label$="${number})"]')
      ? setTimeout(() => found(performance.now() - start))
      : requestAnimationFrame(look);
    document.querySelector('.cite-dialog .btn.main').click();
    look();
  })`);
  return { took: took - DELAY_MS };
}

const { style, locale, lang } = await cslFor(FORMAT, 'en-US');
const items = new Map(sources.map((source) => [`@${source.id}`, { ...cslItem(source), id: `@${source.id}` }]));
const system = { retrieveLocale: () => locale, retrieveItem: (id: string) => items.get(id)! };
const processor = new CSL.Engine(system as never, style, lang, true);
const list = texts.flatMap((md) => citationsIn(chapterRefs(md))).map((cited, at) => cslCitation(`c${at}`, cited, 0));

await compare(`from OK in the Cite dialog to the label, in a book of ${CITATIONS} citations / by the bare processor`, {
  ours: cite,
  bare() {
    processor.rebuildProcessorState([], 'html');
    processor.rebuildProcessorState(list, 'html');
  },
  rounds: 7,
});
