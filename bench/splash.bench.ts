import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { Shell } from '../src/shell/index.ts';
import type { Program } from '../test/e2e/program.ts';
import { startSplash } from '../test/e2e/startSplash.ts';
import { median } from './compare.ts';

const ROUNDS = 5;

/** When the page was first painted with what it is there for. */
const painted = (isLast: string) => `new Promise((found) => new PerformanceObserver((list) => {
  const entry = list.getEntries().find(({ element }) => ${isLast});
  if (entry) found(performance.timeOrigin + entry.startTime);
}).observe({ type: 'largest-contentful-paint', buffered: true }))`;

/** An update server that never answers: the start-up screen stays until the writer goes on. */
const silent = createServer(() => {}).listen(0, '127.0.0.1');
await once(silent, 'listening');
const MARROWLEAF_UPDATE_URL = `http://127.0.0.1:${(silent.address() as AddressInfo).port}`;

/** The frames that the page gets to draw within two seconds, after it has done `first`. */
const frames = ({ page }: Program, first = ''): Promise<number> =>
  page.evaluate(`new Promise((done) => {
    ${first}
    const end = performance.now() + 2000;
    let count = 0;
    const next = (now) => { count++; now < end ? requestAnimationFrame(next) : done(count); };
    requestAnimationFrame(next);
  })`);

/** From Continue until the bookshelf stands painted. */
async function reveal(program: Program): Promise<number> {
  await program.page.locator('#continue:focus').waitFor();
  const start = Date.now();
  await program.page.keyboard.press('Enter');
  await program.attach();
  return (await program.page.evaluate<number>(painted("!element?.closest('.boot')"))) - start;
}

/** A further window of a browser that runs. */
async function openBare(shell: Shell): Promise<number> {
  const start = Date.now();
  const window = await shell.open({ url: 'https://empty.invalid/', width: 1440, height: 920 });
  const end = (await window.evaluate(painted('true'))) as number;
  await window.close();
  return end - start;
}

const times = { reveal: [] as number[], bare: [] as number[], playing: [] as number[], resting: [] as number[] };
for (let round = 0; round < ROUNDS; round++) {
  await using program = await startSplash({ MARROWLEAF_UPDATE_URL });
  times.playing.push(await frames(program, 'splash.replay();'));
  await sleep(2000);
  times.resting.push(await frames(program));
  times.reveal.push(await reveal(program));

  const shell = await Shell.create({
    profile: join(program.documents, 'bare'),
    serve: () => new Response('<!doctype html><p>Empty</p>', { headers: { 'content-type': 'text/html' } }),
    allowed: /^https:\/\/empty\.invalid\//,
    onLink: () => {},
    offScreen: true,
  });
  await shell.open({ url: 'https://empty.invalid/', width: 560, height: 360 });
  times.bare.push(await openBare(shell));
  await shell.quit();
}
silent.closeAllConnections();
silent.close();

const print = (name: string, ours: number[], bare: number[], unit: string) =>
  console.log(
    `${(median(ours) / median(bare)).toFixed(2).padStart(8)} ×  ${name}  (${median(ours).toFixed(0)}${unit} / ${median(bare).toFixed(0)}${unit})`,
  );
print('the bookshelf painted after Continue / a further window with an empty page', times.reveal, times.bare, ' ms');
print('frames of the opening animation / of a page at rest', times.playing, times.resting, '');
process.exit();
