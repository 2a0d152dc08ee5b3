import { mkdtempDisposable, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { ALLOWED_ADDRESSES, PREVIEW_ORIGIN, previewDocuments, serveFiles } from '../src/main/app/schemes.ts';
import { typeset } from '../src/main/pdf/threads/typesetJob.ts';
import { Shell } from '../src/shell/index.ts';
import { startProgram } from '../test/e2e/program.ts';
import { novel } from '../test/fixtures/novel.ts';
import { compare, median } from './compare.ts';

// A novel that is about to be printed: its preview, and the settings beside small pages that follow the mouse.

const ROUNDS = 3;
const whole = novel();
const files = Object.entries(whole.texts).map(([id, text], at) => [
  `Whale/${`${at}`.padStart(3, '0')} ${id}.md`,
  `${text}\n`,
]);
await using program = await startProgram({ books: Object.fromEntries(files) });
const { page } = program;
page.setDefaultTimeout(60_000);
await page.getByRole('button', { name: 'Export', exact: true }).first().click();
const dialog = page.getByRole('dialog', { name: 'Export book' });
await dialog.getByRole('radio', { name: 'PDF' }).check({ force: true });

/** Until the first page is drawn, and painted. */
const DRAWN = `new Promise((done) => {
    const look = () => {
      const pages = [...document.querySelectorAll('canvas')].filter((canvas) => {
        const { top, bottom } = canvas.getBoundingClientRect();
        return bottom > 0 && top < innerHeight;
      });
      const isDrawn = (canvas) => {
        const { data } = canvas.getContext('2d').getImageData(0, 0, canvas.width, canvas.height);
        return data.some((value, at) => at % 4 < 3 && value < 100 && data[at | 3]);
      };
      if (pages.some((canvas) => canvas.width && isDrawn(canvas))) requestAnimationFrame(() => done());
      else requestAnimationFrame(look);
    };
    look();
  })`;

// Where the bare window opens: a browser that runs already, as ours does.
await using folder = await mkdtempDisposable(join(tmpdir(), 'marrowleaf-bare-'));
const file = join(folder.path, 'bare.pdf');
const DOCUMENT = '0123456789abcdef';
previewDocuments.set(DOCUMENT, file);
const shell = await Shell.create({
  profile: join(folder.path, 'profile'),
  serve: serveFiles(new Promise(() => {})), // the reader asks for nothing of a bookshelf
  allowed: ALLOWED_ADDRESSES,
  onLink: () => {},
});
const address = `${PREVIEW_ORIGIN}/index.html?doc=${DOCUMENT}`;
await writeFile(file, (await typeset('pdf', { manifest: whole.manifest, texts: whole.texts, options: {} })).buffer);
await shell.open({ url: address, width: 1280, height: 1000 });

let hasLines = true;
let viewer!: Page;
await compare('the preview of a novel with an option changed / its bare PDF, and a window that reads and draws it', {
  async ours() {
    hasLines = !hasLines;
    const lines = dialog.getByRole('checkbox', { name: 'Justify lines' });
    const fold = dialog.getByRole('button', { name: /^Paragraphs/ });
    if ((await fold.getAttribute('aria-expanded')) === 'false') await fold.click();
    await lines.setChecked(hasLines);
    const opened = page.context().waitForEvent('page');
    // From the click as the browser noted it: before it, the automation looks for the button.
    const clicked = page.evaluate(
      `new Promise((done) => addEventListener('click', (event) =>
        done(performance.timeOrigin + event.timeStamp), { capture: true, once: true }))`,
    ) as Promise<number>;
    await dialog.getByRole('button', { name: 'Preview', exact: true }).click();
    viewer = await opened;
    await viewer.evaluate(DRAWN);
    return { took: Date.now() - (await clicked) };
  },
  async bare() {
    const start = performance.now();
    const { buffer } = await typeset('pdf', { manifest: whole.manifest, texts: whole.texts, options: {} });
    await writeFile(file, buffer);
    const window = await shell.open({ url: address, width: 1280, height: 1000 });
    await window.evaluate(DRAWN);
    const took = performance.now() - start;
    await window.close();
    return { took };
  },
  rounds: ROUNDS,
});
await viewer.close();
await shell.quit();

const closed = dialog.locator('button.fold[aria-expanded="false"]');
while (await closed.count()) await closed.first().click();
/** The frames painted in a second in which a slider is moved before each. */
const frames = (slider: string) =>
  page.evaluate(`new Promise((done) => {
    const slider = ${slider};
    const set = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set;
    const start = performance.now();
    let count = 0;
    const next = () => {
      if (performance.now() - start > 1000) return done(count);
      set.call(slider, 9 + (count++ % 50) / 10);
      slider.dispatchEvent(new Event('input', { bubbles: true }));
      requestAnimationFrame(next);
    };
    next();
  })`) as Promise<number>;
const counts = { ours: [] as number[], bare: [] as number[] };
for (let round = 0; round < ROUNDS; round++) {
  counts.ours.push(await frames(`document.querySelector('.print-options input[type=range]')`));
  counts.bare.push(
    await frames(
      `document.body.appendChild(Object.assign(document.createElement('input'), { type: 'range', max: 20, step: 0.1 }))`,
    ),
  );
}
const [ours, bare] = [median(counts.ours), median(counts.bare)];
console.log(
  `${(ours / bare).toFixed(2).padStart(8)} ×  frames while the type size is dragged, every section open / a bare slider  (${ours} / ${bare})`,
);
