import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { randomFrom } from '../../shared/book/markdown/roundTrip.ts';
import { openSubject } from './page.ts';

declare const subject: typeof import('./subject.ts');

const page = await openSubject();
after(() => page[Symbol.asyncDispose]());

/** For a long run by hand: `STEPS=5000 SEED=7`. */
const { STEPS = '150', SEED = '2027' } = process.env;

test('three hundred comments stay on their own words through a month of revising', async () => {
  const random = randomFrom(Number(SEED));
  const chances = Array.from({ length: 100_000 }, random);
  const faults = await page.evaluate(([steps, chances]) => subject.reviseForAMonth(steps, chances), [
    Number(STEPS),
    chances,
  ] as const);
  assert.deepEqual(faults, []);
});

test('what is typed in the place of a passage belongs to it, up to the end of the sentence', async () => {
  const text = 'He saw the old harbour and went home.\n\nIt rained.\n';
  const cases: [typed: string, commented: string | undefined, quote?: string][] = [
    ['the sea', 'the sea'],
    ['hers', 'hers'], // with the letter that the old words began with
    ['s<the bay<<<port', 'the port'],
    ['the sea. Then he sat', 'the sea.'],
    ['Mrs. Dale go. Then he sat', 'Mrs. Dale go.'],
    ['the sea\nand more', 'the sea'],
    ['the sea>, and more', 'the sea'],
    ['"What sea?" he', '“What sea?”'],
    ['<the sea', undefined],
    ['away. So', 'away.', 'home.\n\nIt'],
  ];
  const seen = await page.evaluate(
    async ({ text, cases }) => {
      const answers: unknown[] = [];
      for (const [typed, , quote = 'harbour'] of cases) {
        const times = { created: '', updated: '', resolvedAt: '' };
        const note = { id: 'n', quote, prefix: '', suffix: '', text: 'Why?', resolved: false, ...times };
        const desk = new subject.Revising({ one: text, two: '' }, { one: [{ ...note, color: 'blue' }], two: [] });
        await desk.enter('one');
        const { n: { from, to } = { from: 0, to: 0 } } = Object.fromEntries(desk.passages());
        desk.select(from, to);
        const [first, elsewhere] = typed.split('>');
        desk.type(first!);
        if (elsewhere) {
          const end = desk.editor.state.selection.from;
          desk.select(1);
          desk.type('So ');
          desk.select(end + 3);
          desk.type(elsewhere);
        }
        const now = desk.commented().n;
        while (desk.undo());
        answers.push([now, desk.commented().n]);
      }
      return answers;
    },
    { text, cases },
  );
  assert.deepEqual(
    seen,
    cases.map(([, commented, quote = 'harbour']) => [commented, quote.replace('\n\n', '|')]),
  );
});

test('new words end when the chapter is left, whose text another program may change meanwhile', async () => {
  const commented = await page.evaluate(async () => {
    const anchor = { quote: 'harbour', prefix: '', suffix: '' };
    const times = { created: '', updated: '', resolvedAt: '' };
    const note = { id: 'n', ...anchor, text: 'Why?', color: 'blue' as const, resolved: false, ...times };
    const desk = new subject.Revising({ one: 'He saw the harbour.\n', two: '' }, { one: [note], two: [] });
    await desk.enter('one');
    desk.select(12, 19);
    desk.type('sea');
    await desk.enter('two');
    desk.texts.one = `It was a day like any other.\n\n${desk.texts.one}`;
    await desk.enter('one');
    desk.select(15);
    desk.type('so');
    return desk.commented();
  });
  assert.deepEqual(commented, { n: 'sea' });
});

test('a passage that comes back with a new version of its paragraph has its comment again, but other words have not', async () => {
  const [before, behind] = ['By the evening he had come down to ', ' at last, where nobody was waiting for him.'];
  const versions = [
    `${before}the sea${behind} So he left.`,
    `So it was the sea${behind}`,
    `${before}the shore${behind}`,
  ];
  const commented = await page.evaluate(
    async ({ versions, prefix, suffix }) => {
      const times = { created: '', updated: '', resolvedAt: '' };
      const note = { id: 'n', quote: 'the sea', prefix, suffix, text: 'Why?', resolved: false, ...times };
      const answers: unknown[] = [];
      for (const version of versions) {
        const one = `It rained.\n\n${prefix}the sea${suffix}\n`;
        const desk = new subject.Revising({ one, two: '' }, { one: [{ ...note, color: 'blue' }], two: [] });
        await desk.enter('one');
        desk.select(13, desk.doc.content.size - 1);
        desk.clipboard.setData('text/plain', version);
        desk.paste();
        await new Promise((done) => setTimeout(done, 600));
        answers.push(desk.commented().n);
      }
      return answers;
    },
    { versions, prefix: before, suffix: behind.slice(0, 40) },
  );
  assert.deepEqual(commented, ['the sea', undefined, undefined]);
});

test('comments come along with whatever is cut, also into the middle of a paragraph, and go back when the cut is undone', async () => {
  const note = { prefix: '', suffix: '', text: 'Why?', resolved: false, created: '', updated: '', resolvedAt: '' };
  const quotes = ['Tide', 'low water', 'nets', 'harbour'];
  const notes = quotes.map((quote) => ({ ...note, id: quote, quote, color: 'blue' as const }));
  const one = '## Tide\n\nThey went out at *low* water.\n\n- the nets\n- the oars\n\n> The old harbour is gone.\n';
  const steps = await page.evaluate(
    async ({ one, notes }) => {
      const answers: string[][] = [];
      const desk = new subject.Revising({ one, two: 'Two begins here.\n' }, { one: notes, two: [] });
      const look = () => answers.push(Object.values(desk.commented()).sort());
      await desk.enter('one');
      desk.select(1, desk.doc.content.size - 2);
      desk.cut();
      await desk.enter('two');
      desk.select(5);
      desk.paste();
      look();
      await desk.enter('one');
      desk.undo();
      look(); // they stand in the other chapter as yet
      await desk.enter('two');
      desk.undo();
      look();
      await desk.enter('one');
      await new Promise((done) => setTimeout(done, 300));
      look();
      return answers;
    },
    { one, notes },
  );
  const all = quotes.toSorted();
  assert.deepEqual(steps, [all, [], [], all]);
});
