import { startProgram } from '../test/e2e/program.ts';
import { novel } from '../test/fixtures/novel.ts';
import { compare } from './compare.ts';

const WORDS = 10_000;

const { texts } = novel();
const words = Object.values(texts)
  .join('\n\n')
  .split(/(?<=\s)(?=\S)/);
const names = ['First', 'Second'];
const files = names.map((name, at) => [
  `Whale/${name}.md`,
  `${name} begins.\n\n${words.slice(at * WORDS, (at + 1) * WORDS).join('')}\n`,
]);
await using program = await startProgram({ books: Object.fromEntries(files) });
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
await compare(`a click in the rail until a chapter of ${WORDS} words is painted / its text put into a plain page`, {
  async ours() {
    await page.evaluate('noteClick()');
    await page.locator('.tab-row:not(.current) > button').first().click();
    return { took: (await page.evaluate('shown')) as number };
  },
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
