import { spellDictionary } from '../src/main/dictionaries.ts';
import { makeChecker, misspelledIn, SPELL_VARIANTS, type SpellEngine } from '../src/shared/book/spelling/index.ts';
import { spellEngine } from '../src/window/editor/spelling/jobs.ts';
import { startProgram } from '../test/e2e/program.ts';
import { novel } from '../test/fixtures/novel.ts';
import { compare } from './compare.ts';

const texts = Object.values(novel().paragraphs).flat();
const { aff, dic } = await spellDictionary('en-US');
const engine: SpellEngine = spellEngine(aff, dic);
const WORD = /[\p{L}\p{M}\p{Nd}]+(?:['’][\p{L}\p{M}\p{Nd}]+)*/gu;

await compare(
  "a novel's misspellings, after a change of the book's choices / the bare expression that finds its words",
  {
    ours() {
      const checker = makeChecker(engine, { dictionary: ['Queequeg'] });
      for (const text of texts) misspelledIn(checker, text, 'a');
    },
    bare() {
      for (const text of texts) for (const _ of text.matchAll(WORD));
    },
  },
);

// The first seconds of a book. Each variant of English has a dictionary that this window has not seen; French has none.
const WRITING_MS = 5000;
const variants = Object.keys(SPELL_VARIANTS);
const chapter = { type: 'chapter', id: '0123456789', title: 'Loomings', file: 'chapters/loomings--0123456789.md' };
const bookIn = (language: string) => ({
  [`${language}/book.json`]: JSON.stringify({ id: language, title: language, language, body: [chapter] }),
  [`${language}/${chapter.file}`]: `${texts.slice(0, 150).join('\n\n')}\n`,
});
await using program = await startProgram({ books: Object.assign({}, ...[...variants, 'fr'].map(bookIn)) });
const { page } = program;
await page.evaluate(`
  const { port1, port2 } = new MessageChannel();
  let pressed = 0;
  port1.onmessage = () => { globalThis.slowest = Math.max(slowest, performance.now() - pressed); };
  addEventListener('keydown', ({ timeStamp }) => {
    pressed = timeStamp;
    requestAnimationFrame(() => port2.postMessage(null)); // arrives once the frame is drawn
  }, true);
`);

/** From the press of a key until its letter is drawn. */
async function slowestKey(language: string): Promise<{ took: number }> {
  await page.locator(`[data-book="${language}"] .stand`).first().click();
  await page.locator('.prose p').nth(20).waitFor();
  await page.evaluate('globalThis.slowest = 0');
  await page.locator('.prose').focus();
  for (const end = performance.now() + WRITING_MS; performance.now() < end; )
    await page.keyboard.press('e', { delay: 5 });
  const took = await page.evaluate<number>('slowest');
  await page.getByRole('button', { name: 'Bookshelf', exact: true }).click();
  await page.locator('.hero').waitFor();
  return { took };
}

await compare("the slowest key in a book's first seconds / in one that has no dictionary", {
  ours: () => slowestKey(variants.shift()!),
  bare: () => slowestKey('fr'),
  rounds: variants.length - 1,
});
