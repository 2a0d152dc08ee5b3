import { execFileSync } from 'node:child_process';
import { startProgram } from '../test/e2e/program.ts';

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!;

/** From the start of the process until the bookshelf with its books stands painted, as the page itself noted it. */
async function program(): Promise<number> {
  const books = Object.fromEntries(
    Array.from({ length: 12 }, (_, at) => [`Book ${at}/One.md`, 'A text of a few words.']),
  );
  const start = Date.now();
  await using running = await startProgram({ books });
  const painted = await running.page.evaluate(`new Promise((found) => new PerformanceObserver((list) => {
    const shelf = list.getEntries().find(({ element }) => !element?.closest('.boot'));
    if (shelf) found(performance.timeOrigin + shelf.startTime);
  }).observe({ type: 'largest-contentful-paint', buffered: true }))`);
  return (painted as number) - start;
}

function bareWindow(): number {
  const start = Date.now();
  return Number(execFileSync(process.execPath, ['bench/bareWindow.ts'], { encoding: 'utf8' })) - start;
}

const times = { program: [] as number[], bare: [] as number[] };
for (let round = 0; round < 5; round++) {
  times.program.push(await program());
  times.bare.push(bareWindow());
}
const [own, least] = [median(times.program), median(times.bare)];
const more = ((own - least) / 1000).toFixed(2);
console.log(
  `${(own / least).toFixed(2).padStart(8)} ×  the bookshelf painted / a bare window with an empty page  (${more} s more)`,
);
