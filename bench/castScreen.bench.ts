import { newEntryText } from '../src/shared/characters/entry.ts';
import { startProgram } from '../test/e2e/program.ts';
import { compare } from './compare.ts';
import { compareTyping } from './compareTyping.ts';

// The Characters screen with a cast as long as a series of many books has it.
const PEOPLE = 300;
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
});

await compareTyping(`a key in an entry beside ${PEOPLE} people / in plain text areas`, page, (side) =>
  page.evaluate(
    (shown) => {
      for (const id of ['root', 'plain']) document.getElementById(id)!.style.display = id === shown ? '' : 'none';
      const text = document.querySelector<HTMLTextAreaElement>(`#${shown} [aria-label="Quirks"]`)!;
      text.focus();
      text.setSelectionRange(20, 20);
    },
    side === 'ours' ? 'root' : 'plain',
  ),
);
