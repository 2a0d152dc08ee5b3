import assert from 'node:assert/strict';
import { test } from 'node:test';
import { EditorState } from '@tiptap/pm/state';
import type { WritingCast } from '../../../src/shared/characters/answers.ts';
import { parseEntry } from '../../../src/shared/characters/entry.ts';
import { nameMatcher } from '../../../src/shared/characters/names.ts';
import { IpcError, type ipcInvoke } from '../../../src/window/app/request.ts';
import { BookCast, type LoadedCast } from '../../../src/window/editor/cast/bookCast.ts';
import { addAlias, listAgain, setAside } from '../../../src/window/editor/cast/castChanges.ts';
import { characterNames, findNames, namesIn, namesPlugin } from '../../../src/window/editor/cast/characterNames.ts';
import { sectionChoices } from '../../../src/window/editor/cast/entryUpdate.ts';
import { NameCards, type PointedName } from '../../../src/window/editor/cast/nameCards.ts';
import { cardFacts, firstSentence } from '../../../src/window/editor/cast/personFacts.ts';
import { person } from '../../main/characters/cast.ts';
import { putFiles } from '../../main/library/shelf.ts';
import { newProgram } from '../../main/program.ts';
import { requestsTo } from '../requestsTo.ts';
import { p, schema } from './nodes.ts';

const matcher = nameMatcher([
  { id: 'oda', name: 'Oda Lanyon', aliases: ['Oda', 'Lanyon'] },
  { id: 'ada', name: 'Ada Lanyon', aliases: ['Lanyon'] },
]);

/** Whom the marks name, each with the words that are marked. */
const marked = (state: EditorState) =>
  characterNames
    .getState(state)!
    .decos.find()
    .map(({ from, to }) => state.doc.textBetween(from, to, '', '*'));

test('names are found behind notes and in quotes, and their marks go along with the text until they are looked for again', () => {
  const note = schema.node('noteRef', { text: 'A note about Oda.' });
  const doc = schema.node('doc', null, [
    p('Then', note, ' Oda Lanyon came.'),
    schema.node('blockquote', null, [p('Where is ', schema.text('La', [schema.mark('italic')]), 'nyon?')]),
  ]);
  const found = findNames(doc, matcher);
  assert.deepEqual(
    found.map(({ from, to, ids }) => [doc.textBetween(from, to), ...ids]),
    [
      ['Oda Lanyon', 'oda'],
      ['Lanyon', 'oda', 'ada'],
    ],
  );
  let state = EditorState.create({ doc, plugins: [namesPlugin({ matcher: () => matcher, delay: 0 })] });
  state = state.apply(state.tr.setMeta(characterNames, { type: 'set', found }));
  const { from, to } = found[0]!;
  state = state.apply(state.tr.insertText('and', to).insertText('dear ', from));
  assert.deepEqual(marked(state), ['Oda Lanyon', 'Lanyon']);
  state = state.apply(state.tr.insertText('!', from + 'dear O'.length));
  assert.deepEqual(marked(state), ['O!da Lanyon', 'Lanyon']);
  state = state.apply(state.tr.delete(1, from + 'dear O!da Lanyon'.length));
  assert.deepEqual(marked(state), ['Lanyon']);
  assert.deepEqual(namesIn(state), findNames(state.doc, matcher));
});

const writing = (name: string, scope: WritingCast['scope'] = { kind: 'book', id: 'tide' }): WritingCast => ({
  ...{ scope, name, book: 'Tide', books: ['Tide'], ignored: [], characters: [] },
});

test('the cast is read once after a burst of changes, and an answer that comes late replaces no newer one', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const answers: ((cast: WritingCast | Error) => void)[] = [];
  const request = () =>
    new Promise((resolve, reject) => answers.push((cast) => (cast instanceof Error ? reject(cast) : resolve(cast))));
  const cast = new BookCast({ bookId: 'tide', request: request as typeof ipcInvoke });
  const settled = () => new Promise(setImmediate);
  const name = () => cast.getView().cast?.name;

  void cast.reload();
  void cast.reload();
  answers[1]!(writing('new'));
  answers[0]!(writing('old'));
  await settled();
  assert.equal(name(), 'new');

  const own = { scope: { kind: 'book', id: 'tide' }, files: ['characters/oda.md'] } as const;
  cast.takeChange({ ...own, scope: { kind: 'series', id: 'tide' }, files: [] });
  t.mock.timers.tick(400);
  assert.equal(answers.length, 2);
  for (let change = 0; change < 5; change++) {
    cast.takeChange({ ...own, files: [...own.files] });
    t.mock.timers.tick(200);
  }
  t.mock.timers.tick(200);
  assert.equal(answers.length, 3);
  answers[2]!(new IpcError({ code: 'IO' }));
  await settled();
  assert.equal(name(), 'new');
});

test('a card comes when the pointer stays on a name, and stays while the pointer is on its way to it', (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const cards = new NameCards();
  const name = (char: string): PointedName => ({
    ...{ isConnected: true, dataset: { char } },
    getBoundingClientRect: () => ({ left: 1, top: 2, bottom: 3 }) as DOMRect,
  });
  const shown = () => cards.getView().card?.ids.join(' ');
  const wait = (ms: number) => t.mock.timers.tick(ms);

  cards.point(name('oda'));
  wait(300);
  cards.point(name('oda')); // it moves on the name
  cards.leave();
  wait(600);
  assert.equal(shown(), undefined, 'the pointer only passed by');

  cards.point(name('oda ada'));
  wait(450);
  assert.equal(shown(), 'oda ada');
  cards.leave();
  wait(200);
  cards.enter();
  wait(1000);
  assert.equal(shown(), 'oda ada');
  cards.point(name('tolley'));
  cards.point(name('oda ada')); // and back, before the other card came
  wait(1000);
  assert.equal(shown(), 'oda ada');
  cards.leave();
  wait(250);
  assert.equal(shown(), undefined);

  cards.turn(false);
  cards.point(name('oda'));
  wait(1000);
  assert.equal(shown(), undefined);
});

test('another name for somebody changes one line of their entry, and none where the header cannot be read', async (t) => {
  const program = await newProgram(t);
  const broken = 'No header.\n';
  const oda = person('oda', 'Oda Lanyon', { Background: 'Born at  the lock.' });
  await putFiles(program.library.root(), {
    'Tide/book.json': { id: 'tide', title: 'Tide' },
    'Tide/characters/oda.md': oda,
    'Tide/characters/ada.md': broken,
  });
  const request = requestsTo(program);
  const cast = new BookCast({ bookId: 'tide', request });
  const loaded = async (): Promise<LoadedCast> => {
    await cast.reload();
    return cast.getView().cast!;
  };
  const text = async (id: string) => (await request('characters:read', (await loaded()).scope, id)).text;

  await addAlias(request, await loaded(), 'oda', 'The Keeper');
  assert.equal(await text('oda'), oda.replace('aliases: []', 'aliases: [The Keeper]'));
  assert.equal((await loaded()).matcher.find('Where is The Keeper?').length, 1);
  await assert.rejects(addAlias(request, await loaded(), 'ada', 'Ada'), /The header of that entry can’t be read/);
  assert.equal(await text('ada'), broken);

  await setAside(request, await loaded(), 'Hollin');
  await setAside(request, await loaded(), 'Marraby');
  await listAgain(request, await loaded(), 'Hollin');
  assert.deepEqual((await loaded()).ignored, ['Marraby']);
});

test('a finding may go into the sections that the entry has, in its own words, and into that of the book', () => {
  const entry = parseEntry(
    '---\nname: Oda\n---\n\n## BACKGROUND\n\nA\n\n## In *Tide*\n\nB\n\n## In Ebb\n\nC\n\n## Notes\n\nD\n\n## Debts\n\nE\n',
  );
  const choices = sectionChoices(entry, 'Tide');
  assert.deepEqual(choices.slice(4, 5), ['BACKGROUND']);
  assert.deepEqual(choices.slice(8), ['Secrets', 'Notes', 'Debts', 'In *Tide*']);
});

test('a card says first what a writer wants to know', () => {
  const facts = ['Notes', 'In **TIDE**', 'In Ebb', 'Background', 'Physical description', 'Primary role'].map(
    (heading) => ({ heading, body: heading }),
  );
  const shown = cardFacts({ book: 'Tide' }, { facts } as never).map(({ heading }) => heading);
  assert.deepEqual(shown, ['Primary role', 'Physical description', 'In **TIDE**', 'Notes']);

  const texts = {
    '- *Keeper* of the weir.\n- Left-handed.': 'Keeper of the weir.',
    'Paid 2.5 a day. And lunch.': 'Paid 2.5 a day.',
    'No stop\nat   all': 'No stop at all',
    [`${'a'.repeat(95)}.`]: `${'a'.repeat(89)}…`,
    '': '',
  };
  assert.deepEqual(
    Object.keys(texts).map((text) => firstSentence(text)),
    Object.values(texts),
  );
});
