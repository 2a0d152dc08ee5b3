import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { startProgram } from '../test/e2e/program.ts';
import { median } from './compare.ts';

const names = Array.from({ length: 12 }, (_, at) => `Book ${at}/One.md`);
await using program = await startProgram({ books: Object.fromEntries(names.map((name) => [name, 'A few words.'])) });

/** From the start of the process until the bookshelf with its books stands painted, as the page itself noted it. */
async function bookshelf(): Promise<number> {
  await program.close();
  const start = Date.now();
  await program.start();
  const painted = await program.page.evaluate(`new Promise((found) => new PerformanceObserver((list) => {
    const shelf = list.getEntries().find(({ element }) => !element?.closest('.boot'));
    if (shelf) found(performance.timeOrigin + shelf.startTime);
  }).observe({ type: 'largest-contentful-paint', buffered: true }))`);
  return (painted as number) - start;
}

function bareWindow(): number {
  const start = Date.now();
  const profile = join(program.documents, 'bare');
  return Number(execFileSync(process.execPath, ['bench/bareWindow.ts', profile], { encoding: 'utf8' })) - start;
}

bareWindow(); // the first time makes a profile
const times = { bookshelf: [] as number[], bare: [] as number[] };
for (let round = 0; round < 7; round++) {
  times.bookshelf.push(await bookshelf());
  times.bare.push(bareWindow());
}
const [own, least] = [median(times.bookshelf), median(times.bare)];
const more = ((own - least) / 1000).toFixed(2);
console.log(
  `${(own / least).toFixed(2).padStart(8)} ×  the bookshelf painted / a bare window with an empty page  (${more} s more)`,
);
