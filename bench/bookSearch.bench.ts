import { startProgram } from '../test/e2e/program.ts';
import { novel } from '../test/fixtures/novel.ts';
import { compare } from './compare.ts';

const { manifest, texts, paragraphs } = novel();
const put = <Entry extends { id?: string }>(entries: Entry[]) =>
  entries.map((entry) => ({ ...entry, file: `chapters/${entry.id}.md` }));
const record = { ...manifest, id: '0123456789', front: put(manifest.front), body: put(manifest.body) };
const files = Object.entries(texts).map(([id, text]) => [`Whale/chapters/${id}.md`, `${text}\n`]);
await using program = await startProgram({ books: { 'Whale/book.json': record, ...Object.fromEntries(files) } });
const { page } = program;
await page.locator('.hero').getByTitle('Continue writing').click();
await page.getByLabel('Chapter text').press('Control+f');
await page.getByRole('button', { name: 'Whole book' }).click();

await page.evaluate(`
  globalThis.painted = (start) => new Promise((done) => requestAnimationFrame(() => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => done(performance.now() - start);
    port2.postMessage(0);
  }));
  globalThis.noteEnter = () => {
    globalThis.shown = new Promise((done) => addEventListener('keydown', ({ timeStamp }) => {
      new MutationObserver((changes, observer) => {
        if (!/^\\d+ matches in \\d+ chapters$/.test(document.querySelector('.found h2')?.textContent)) return;
        observer.disconnect();
        painted(timeStamp).then(done);
      }).observe(document.querySelector('.find'), { childList: true, characterData: true, subtree: true });
    }, { capture: true, once: true }));
  };
`);
await page.evaluate((chapters) => Object.assign(globalThis, { chapters }), Object.values(paragraphs));

const words = ['whale', 'captain'];
let round = 0;
await compare('Enter until the matches in a whole novel are painted / the bare expression and its list as plain HTML', {
  async ours() {
    await page.getByLabel('Find', { exact: true }).fill(words[round++ % words.length]!);
    await page.evaluate('noteEnter()');
    await page.keyboard.press('Enter');
    return { took: (await page.evaluate('shown')) as number };
  },
  async bare() {
    const took = await page.evaluate(`(() => {
      const list = document.querySelector('.found');
      const html = list.innerHTML;
      const plain = list.cloneNode();
      const start = performance.now();
      let count = 0;
      for (const paragraphs of chapters)
        for (const text of paragraphs) for (const _ of text.matchAll(/${words[round % words.length]}/giu)) count++;
      plain.innerHTML = html;
      list.after(plain);
      return painted(start).finally(() => plain.remove());
    })()`);
    return { took: took as number };
  },
});
