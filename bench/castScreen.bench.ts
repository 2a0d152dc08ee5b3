import { newEntryText } from '../src/shared/characters/entry.ts';
import { startProgram } from '../test/e2e/program.ts';
import { compare, median } from './compare.ts';

// The Characters screen with a cast as long as a series of many books has it.
const PEOPLE = 300;
const KEYS = 30;
const ROUNDS = 10;

const written = 'She has kept the gauge since her grandmother could not climb down to it any more. '.repeat(6).trim();
const entry = (at: number) =>
  newEntryText({ id: `keeper-${at}`, name: `Keeper ${at}`, aliases: [`Warden ${at}`], group: `Lock ${at % 12}` })
    .replace('## Quirks\n\nNot established', `## Quirks\n\n${written}`)
    .replace('## Background\n\nNot established', `## Background\n\n${written}`);
const cast = Object.fromEntries(
  Array.from({ length: PEOPLE }, (_, at) => [`Weir/characters/keeper-${at}.md`, entry(at)]),
);
const book = { id: 'weir', title: 'Weir', body: [{ type: 'chapter', id: 'one', title: 'One', file: 'one.md' }] };
await using program = await startProgram({
  books: { 'Weir/book.json': book, 'Weir/one.md': 'The weir froze on a Tuesday.\n', ...cast },
});
const { page } = program;
await page.getByRole('button', { name: 'Continue writing' }).last().click();
await page.locator('.prose p').first().waitFor();

/** Runs in the page: the time from the click to the frame that shows everybody. */
const openList = `new Promise((shown) => {
  const start = performance.now();
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => shown({ took: performance.now() - start });
  const look = () => {
    if (document.querySelectorAll('.cast-list .pick').length < ${PEOPLE}) return requestAnimationFrame(look);
    port2.postMessage(null); // arrives once the frame is drawn
  };
  [...document.querySelectorAll('button')].find((button) => button.textContent === 'Characters').click();
  requestAnimationFrame(look);
})`;
const ask = `(async () => {
  const start = performance.now();
  const { data: scope } = await bookApi.invoke('characters:scope', 'weir');
  const { data } = await bookApi.invoke('characters:set', scope);
  if (data.characters.length !== ${PEOPLE}) throw new Error('Somebody is missing.');
  return { took: performance.now() - start };
})()`;
await compare(`from the click on Characters to a painted list of ${PEOPLE} people / its bare requests`, {
  async ours() {
    const result = await page.evaluate(openList);
    await page.locator('.book-bar button').first().click();
    await page.locator('.prose p').first().waitFor();
    await page.waitForTimeout(300); // the chapter is at rest again
    return result;
  },
  bare: () => page.evaluate(ask),
  rounds: ROUNDS,
});

// A key in a section of an entry beside that list, and in a copy of the whole page that the browser edits alone.
await page.evaluate(openList);
await page.getByRole('button', { name: 'Keeper 150' }).click();
await page.getByLabel('Quirks').waitFor();
await page.evaluate(() => {
  const copy = document.querySelector<HTMLElement>('#root')!.cloneNode(true) as HTMLElement;
  copy.id = 'plain';
  copy.style.display = 'none';
  document.body.append(copy);
  const times: number[] = [];
  Object.assign(window, { times });
  const { port1, port2 } = new MessageChannel();
  let pressed = 0;
  port1.onmessage = () => times.push(performance.now() - pressed);
  document.addEventListener(
    'keydown',
    ({ timeStamp }) => {
      pressed = timeStamp;
      requestAnimationFrame(() => port2.postMessage(null));
    },
    true,
  );
});

async function type(side: 'root' | 'plain'): Promise<number[]> {
  await page.evaluate((side) => {
    for (const id of ['root', 'plain']) document.getElementById(id)!.style.display = id === side ? '' : 'none';
    const text = document.querySelector<HTMLTextAreaElement>(`#${side} [aria-label="Quirks"]`)!;
    text.focus();
    text.setSelectionRange(20, 20);
  }, side);
  await page.keyboard.type('now ');
  await page.waitForTimeout(300);
  await page.evaluate(() => {
    (window as unknown as { times: number[] }).times.length = 0;
  });
  for (let key = 0; key < KEYS; key++) await page.keyboard.press('abcdefgh '[key % 9]!, { delay: 5 });
  return page.evaluate(() => (window as unknown as { times: number[] }).times);
}

const times = { root: [] as number[], plain: [] as number[] };
for (let round = 0; round <= ROUNDS; round++)
  for (const side of round % 2 ? (['plain', 'root'] as const) : (['root', 'plain'] as const)) {
    const taken = await type(side);
    if (round) times[side].push(...taken);
  }
const late = (list: number[]) => list.toSorted((a, b) => a - b)[Math.floor(list.length * 0.95)]!;
for (const [name, of] of [
  ['median', median],
  ['95th percentile', late],
] as const) {
  const [ours, plain] = [of(times.root), of(times.plain)];
  console.log(
    `${(ours / plain).toFixed(2).padStart(8)} ×  a key in an entry beside ${PEOPLE} people / in plain text areas, ${name}  (${ours.toFixed(1)} ms / ${plain.toFixed(1)} ms)`,
  );
}
