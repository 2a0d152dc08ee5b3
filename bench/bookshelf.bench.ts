import sharp from 'sharp';
import { startProgram } from '../test/e2e/program.ts';
import { median } from './compare.ts';

// Frames that are late while 200 books are scrolled and filtered, against a plain page of text in the same window. The text
// fills the width as the books do: without a graphics card an empty part of the window costs a third of a filled one.
const BOOKS = 200;
const ROUNDS = 5;

const cover = await sharp({ create: { width: 1000, height: 1500, channels: 3, background: '#284c62' } })
  .jpeg()
  .toBuffer();
const books = Object.fromEntries(
  Array.from({ length: BOOKS }, (_, n) => [
    [
      `Book ${n}/book.json`,
      {
        id: n.toString(16).padStart(10, '0'),
        title: `Winter ${n}: A Tale of the Upper River`,
        author: 'Edda Farrow',
        cover: n % 2 ? 'cover.jpg' : '',
        body: [{ type: 'chapter', id: `c${n}`, title: 'One', file: `chapters/one--c${n}.md` }],
      },
    ],
    [`Book ${n}/chapters/one--c${n}.md`, 'The weir froze on a Tuesday.\n'],
    [`Book ${n}/cover.jpg`, cover],
  ]).flat(),
);

await using program = await startProgram({ books, env: { MARROWLEAF_SHOW_WINDOWS: '1' } });
const { page } = program;
await page
  .locator('.book-card')
  .nth(BOOKS - 2)
  .waitFor();

/** Runs in the page: one step for each frame; answers how many frames the steps held up. */
const measure = `(async () => {
  const FRAME = 1000 / 60;
  const nextFrame = () => new Promise(requestAnimationFrame);
  const late = async (frames, step) => {
    let dropped = 0;
    let last = await nextFrame();
    for (let frame = 0; frame < frames; frame++) {
      step(frame);
      const now = await nextFrame();
      dropped += Math.max(0, Math.round((now - last) / FRAME) - 1);
      last = now;
    }
    return dropped;
  };
  const scroll = (frame) => scrollTo(0, frame * 40);
  const filter = document.querySelector('[type=search]');
  const type = (text) => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(filter, text);
    filter.dispatchEvent(new Event('input', { bubbles: true }));
  };
  const words = ['w', 'wi', 'win', 'wint', 'winte', 'winter', 'winter 1', 'winter 12', 'winter 1', 'winter', ''];
  const root = document.querySelector('#root');
  const plain = document.createElement('p');
  plain.textContent = 'The weir froze on a Tuesday. '.repeat(4000);

  const scrolled = await late(120, scroll);
  scrollTo(0, 0);
  const filtered = await late(120, (frame) => frame % 10 === 0 && type(words[(frame / 10) % words.length]));
  type('');
  root.hidden = true;
  document.body.append(plain);
  scrollTo(0, 0);
  await nextFrame();
  await nextFrame(); // its lines are broken by now
  const bare = await late(120, scroll);
  plain.remove();
  root.hidden = false;
  return [scrolled, filtered, bare];
})()`;

await page.evaluate(measure); // the first time decodes the covers
const rounds: number[][] = [];
for (let round = 0; round < ROUNDS; round++) rounds.push((await page.evaluate(measure)) as number[]);
const [scrolled, filtered, bare] = [0, 1, 2].map((at) => median(rounds.map((round) => round[at]!)));
console.log(
  `Late frames of 120: ${scrolled} while scrolling ${BOOKS} books, ${filtered} while filtering them, ${bare} while scrolling plain text`,
);
