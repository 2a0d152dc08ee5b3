import { startProgram } from '../test/e2e/program.ts';
import { novel } from '../test/fixtures/novel.ts';
import { compare } from './compare.ts';

const WORDS = 10_000;

const { texts } = novel();
const words = Object.values(texts)
  .join('\n\n')
  .split(/(?<=\s)(?=\S)/);
const NOTES = 50;
const names = ['First', 'Second', 'Third', 'Fourth'];
const chapters = names.map((title, at) => ({
  type: 'chapter',
  id: `000000000${at}`,
  title,
  file: `chapters/${at}.md`,
}));
const textOf = (at: number) =>
  `${names[at]} begins.\n\n${words.slice((at % 2) * WORDS, ((at % 2) + 1) * WORDS).join('')}\n`;
/** Comments on passages all over a chapter. */
function notesOn(text: string) {
  const lines = text.split('\n\n').filter((paragraph) => paragraph.length > 100);
  return Array.from({ length: NOTES }, (_, at) => {
    const quote = lines[Math.floor((at * lines.length) / NOTES)]!.slice(20, 60);
    return { id: `n${at}`, quote, text: `Remark ${at}`, created: '2026-01-01T08:00:00.000Z' };
  });
}
await using program = await startProgram({
  books: {
    'Whale/book.json': { id: '0123456789', title: 'Whale', body: chapters },
    ...Object.fromEntries(chapters.map(({ file }, at) => [`Whale/${file}`, textOf(at)])),
    'Whale/.notes.json': Object.fromEntries([2, 3].map((at) => [chapters[at]!.id, notesOn(textOf(at))])),
  },
});
const { page } = program;
await page.locator('.hero').getByTitle('Continue writing').click();
await page.locator('.prose').waitFor();

// From the press of the mouse button's end, as the browser noted it, to the frame that shows the text.
await page.evaluate(`
  globalThis.painted = (start) => new Promise((done) => requestAnimationFrame(() => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => done(performance.now() - start);
    port2.postMessage(0);
  }));
  globalThis.noteClick = () => {
    globalThis.shown = new Promise((done) => addEventListener('click', ({ timeStamp }) => {
      const begun = document.querySelector('.prose').firstChild.textContent;
      new MutationObserver((changes, observer) => {
        const text = document.querySelector('.prose')?.firstChild?.textContent;
        if (!text || text === begun) return;
        observer.disconnect();
        painted(timeStamp).then(done);
      }).observe(document.querySelector('.desk'), { childList: true, subtree: true });
    }, { capture: true, once: true }));
  };
`);
/** Opens whichever of two chapters is not open. */
async function pickAnother(...pair: [string, string]): Promise<{ took: number }> {
  const [current] = await page.locator('.tab-row.current').allInnerTexts();
  const next = pair.find((title) => !current?.includes(title));
  await page.evaluate('noteClick()');
  await page.locator('.tab-row', { hasText: next! }).locator('> button').first().click();
  return { took: (await page.evaluate('shown')) as number };
}

await compare(`a click in the rail until a chapter of ${WORDS} words is painted / its text put into a plain page`, {
  ours: () => pickAnother('First', 'Second'),
  async bare() {
    const took = await page.evaluate(`(() => {
      const html = document.querySelector('.prose').innerHTML;
      const plain = document.createElement('div');
      plain.className = 'prose';
      plain.contentEditable = 'true';
      plain.style.cssText = 'position: fixed; inset: 0; overflow: auto; z-index: 9; background: white';
      const start = performance.now();
      plain.innerHTML = html;
      document.body.append(plain);
      return painted(start).finally(() => plain.remove());
    })()`);
    return { took: took as number };
  },
});

/** From one such chapter to the other, so that the panel beside them stays as it is. */
async function pickTwice(...pair: [string, string]): Promise<{ took: number }> {
  await pickAnother(...pair);
  await page.waitForTimeout(200);
  return pickAnother(...pair);
}
await compare(`the same with ${NOTES} comments and their panel / without`, {
  ours: () => pickTwice('Third', 'Fourth'),
  bare: () => pickTwice('First', 'Second'),
  rounds: 50, // one of the two is a tenth slower at most: fewer would not tell
});
