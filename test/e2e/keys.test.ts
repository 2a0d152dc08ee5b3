import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Editor } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { randomFrom } from '../shared/book/markdown/roundTrip.ts';
import {
  afterKey,
  afterKeyOn,
  linesOf,
  NOTE,
  type Place,
  positionOf,
  randomChapter,
  THING,
  textOf,
} from '../window/editor/lines.ts';
import { doc, note, p, schema } from '../window/editor/nodes.ts';
import { startProgram } from './program.ts';

/** More of them for a long run by hand: `ROUNDS=5000 SEED=7`. */
const ROUNDS = Number(process.env.ROUNDS ?? 60);
const random = randomFrom(Number(process.env.SEED ?? 1));
const below = (end: number): number => Math.floor(random() * end);

const program = await startProgram({ books: { 'Tide/01 Ebb.md': 'It was late.\n' } });
after(() => program[Symbol.asyncDispose]());
const { page } = program;
const input = await page.context().newCDPSession(page);
await page.getByRole('article', { name: 'Tide' }).locator('.stand').click();
await page.getByRole('textbox', { name: 'Chapter text' }).waitFor();

/** Shows a chapter to which nothing was done yet, with a thing or some words selected, or the cursor between two. */
const show = (doc: PmNode, start: number, end: number, isOnThing: boolean) =>
  page.evaluate(
    ([json, start, end, isOnThing]) => {
      const { editor } = document.querySelector('.prose') as unknown as { editor: Editor };
      const { state, view, schema } = editor;
      const State = state.constructor as unknown as { create(from: object): typeof state };
      view.updateState(State.create({ doc: schema.nodeFromJSON(json), plugins: state.plugins }));
      if (isOnThing) editor.commands.setNodeSelection(start);
      else editor.commands.setTextSelection({ from: start, to: end });
      view.focus();
    },
    [doc.toJSON(), start, end, isOnThing] as const,
  );

const shown = async (): Promise<PmNode> =>
  schema.nodeFromJSON(
    await page.evaluate(() => (document.querySelector('.prose') as unknown as { editor: Editor }).editor.getJSON()),
  );

/** What an input method shows before the text stands: a dead key its accent, a Japanese keyboard the letters. */
const COMPOSED: Record<string, { code: string; steps: string[] }> = {
  é: { code: 'Quote', steps: ['´'] },
  日本: { code: 'KeyN', steps: ['n', 'に', 'にほ', 'にほん'] },
};

async function press(key: string): Promise<void> {
  const composed = COMPOSED[key];
  if (!composed) return page.keyboard.press(key);
  const taken = { key: 'Process', code: composed.code, windowsVirtualKeyCode: 229 };
  await input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...taken });
  for (const text of composed.steps)
    await input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  await input.send('Input.insertText', { text: key });
}

/** The browser tells the editor a moment later what it has done. */
async function settled(isRight: (doc: PmNode) => boolean): Promise<PmNode> {
  const late = performance.now() + 10_000;
  for (;;) {
    await sleep(30);
    const doc = await shown();
    if (isRight(doc) || performance.now() > late) return doc;
  }
}

test('what is composed is whole beside a note, and stands behind what is selected', async () => {
  const picture = schema.node('figure');
  const cases: [PmNode, number, boolean, string][] = [
    [doc(p('One', note, ' two.')), 5, false, 'One¹+ two.'],
    [doc(p('One', note, ' two.')), 4, true, 'One¹+ two.'],
    [doc(p('One.'), schema.node('horizontalRule'), p('Two.')), 6, true, 'One.\n▣\n+\nTwo.'],
    [doc(picture, picture, p('Two.')), 0, true, '▣\n+\n▣\nTwo.'],
  ];
  for (const key of Object.keys(COMPOSED))
    for (const [doc, at, isOnThing, wanted] of cases) {
      await show(doc, at, at, isOnThing);
      await press(key);
      const text = wanted.replace('+', key);
      assert.equal(textOf(linesOf(await settled((now) => textOf(linesOf(now)) === text))), text);
    }
});

test('what is composed over a whole chapter takes its place, pictures and breaks included', async () => {
  await show(doc(schema.node('figure'), p('Two.'), schema.node('horizontalRule')), 2, 2, false);
  await page.keyboard.press('Control+a');
  await press('é');
  assert.equal(textOf(linesOf(await settled((now) => now.textContent === 'é'))), 'é');
});

test('what is composed right after another key stands where that has led, and takes nothing away', async () => {
  const cases: [PmNode, boolean, string[], string][] = [
    [doc(p('One.'), p('Two.')), false, ['Control+a', 'ArrowRight'], 'One.\nTwo.é'],
    [doc(p('One', note, ' two.')), true, ['End'], 'One¹ two.é'],
  ];
  // Whether a key comes before the browser has told of the last one is up to chance.
  for (const [doc, isOnThing, keys, wanted] of Array(5).fill(cases).flat() as typeof cases) {
    await show(doc, 4, 4, isOnThing);
    for (const key of [...keys, 'é']) await press(key);
    assert.equal(textOf(linesOf(await settled((now) => textOf(linesOf(now)) === wanted))), wanted);
  }
});

test('what is pasted is a step of its own to undo, however fast the writer types', async () => {
  await show(doc(p('One.')), 1, 4, false);
  for (const key of ['Control+c', 'End', 'x', 'Control+v', 'y']) await press(key);
  for (const wanted of ['One.xOney', 'One.xOne', 'One.x', 'One.']) {
    assert.equal((await settled(({ textContent }) => textContent === wanted)).textContent, wanted);
    await press('Control+z');
  }
});

test('Ctrl+Z brings back a word that an input method took out of the text, and none that it called off', async () => {
  const compose = (text: string, over = {}) =>
    input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length, ...over });
  const cases: [steps: () => Promise<unknown>, wanted: string][] = [
    [() => compose('にほん'), 'One'],
    [() => compose('so on', { replacementStart: 8, replacementEnd: 13 }), 'One and so on'],
  ];
  for (const [steps, wanted] of cases) {
    await show(doc(p('One')), 4, 4, false);
    await page.keyboard.type(' and so on');
    await settled(({ textContent }) => textContent === 'One and so on');
    await steps();
    await sleep(50);
    await compose('');
    await settled(({ textContent }) => /(?:and |so on)$/.test(textContent));
    await press('Control+z');
    assert.equal((await settled(({ textContent }) => textContent === wanted)).textContent, wanted);
  }
});

test('in a title Ctrl+Z takes back what was composed or dictated last, and what Ctrl+Y brings back is not typed over', async () => {
  const title = page.getByRole('textbox', { name: 'Chapter title' });
  await title.press('End');
  for (const key of ['日本', '日本', 'Control+z']) await press(key);
  assert.equal(await title.inputValue(), 'Ebb日本');
  await press('Control+z');
  assert.equal(await title.inputValue(), 'Ebb');
  for (const key of ['Control+y', 'Control+y', 'x']) await press(key);
  assert.equal(await title.inputValue(), 'Ebb日本日本x');
  for (const phrase of [' and', ' flow']) await page.keyboard.insertText(phrase);
  await press('Control+z');
  assert.equal(await title.inputValue(), 'Ebb日本日本x and');
  for (const text of ['n', '']) // called off: nothing to take back
    await input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  for (let time = 0; time < 4; time++) await press('Control+z');
  assert.equal(await title.inputValue(), 'Ebb');
});

test('the arrow keys lead past a note and out of its paragraph, and in Hebrew, too, they go where they point', async () => {
  const [english, hebrew] = [doc(p('One', note), p('Two.')), doc(p('אבג', note), p('דה'))];
  const cases: [PmNode, number, string[], string][] = [
    [english, 4, ['ArrowRight', 'ArrowRight', 'ArrowRight'], 'One¹\nxTwo.'],
    [hebrew, 4, ['ArrowLeft', 'ArrowLeft', 'ArrowLeft'], 'אבג¹\nxדה'],
    [hebrew, 7, ['ArrowRight', 'ArrowRight', 'ArrowRight'], 'אבגx¹\nדה'],
    [hebrew, 2, ['Shift+ArrowLeft'], 'אxג¹\nדה'],
  ];
  for (const [doc, at, keys, wanted] of cases) {
    await show(doc, at, at, false);
    for (const key of [...keys, 'x']) await page.keyboard.press(key);
    assert.equal(textOf(linesOf(await settled((now) => textOf(linesOf(now)) === wanted))), wanted);
  }
});

const KEYS = ['x', 'é', '日本', 'Enter', 'Shift+Enter', 'Delete', 'Backspace', 'Control+Delete', 'Control+Backspace'];

test('each key, typed or composed, writes or takes one thing wherever the cursor is, and one undo brings it back', async () => {
  for (let round = 0; round < ROUNDS; round++) {
    const doc = randomChapter(random);
    const lines = linesOf(doc);
    const anyPlace = (): Place => {
      const line = below(lines.length);
      const { text } = lines[line]!;
      return { line, offset: text === THING ? 0 : below(text.length + 1) };
    };
    const key = KEYS[below(KEYS.length)]!;
    const from = anyPlace();
    const sign = lines[from.line]!.text[from.offset];
    const isOnThing = sign === THING || (sign === NOTE && random() < 0.5);
    const other = anyPlace();
    const isSelected = !isOnThing && random() < 0.2 && lines[other.line]!.text !== THING;
    const places = isSelected ? [from, other] : [from, from];
    const [start, end] = places.sort((a, b) => positionOf(lines, a) - positionOf(lines, b)) as [Place, Place];
    if (isOnThing && sign === NOTE && key === 'Enter') continue; // it opens the note

    await show(doc, positionOf(lines, start), positionOf(lines, end), isOnThing);
    await press(key);
    const wanted = isOnThing ? afterKeyOn(lines, start, key) : afterKey(lines, start, end, key);
    const text = textOf(linesOf(await settled((now) => wanted.includes(textOf(linesOf(now))))));
    const story = `${key} over ${positionOf(lines, start)} to ${positionOf(lines, end)} of ${doc}`;
    assert.ok(wanted.includes(text), `${story}: ${JSON.stringify({ text, wanted })}`);
    await page.keyboard.press('Control+z');
    assert.equal(String(await settled((now) => now.eq(doc))), String(doc), `Undone: ${story}`);
  }
});
