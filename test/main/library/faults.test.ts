import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Library } from '../../../src/main/library/index.ts';
import { chapter } from '../../shared/book/trees.ts';
import { type Fault, withFault } from './failingDisk.ts';
import { bookshelf, snapshot } from './shelf.ts';

const BOOK = {
  'Tide/book.json': { id: 'b1', title: 'Tide', body: [chapter('a')] },
  'Tide/chapters/a.md': 'The sea.\n',
  'Tide/.notes.json': { a: [{ id: 'n1', quote: 'sea', text: 'Which one?' }] },
  'Tide/images/map.png': 'map',
};
const structure = { body: [{ title: 'New', md: 'New words.' }] };
const files = new Map(['map', 'ship'].map((name) => [`images/${name}.png`, Buffer.from(name)]));

const OPERATIONS: Record<string, (library: Library) => Promise<unknown>> = {
  'a save': (library) => library.writeChapter('b1', 'a', 'The sea, again.'),
  'the removal of comments': (library) => library.saveNotes('b1', 'a', []),
  'a cover': (library) => library.setCover('b1', Buffer.from('picture')),
  'a new chapter': (library) => library.structureOp('b1', { type: 'add', title: 'Ebb', md: 'The shore.' }),
  'a new book': (library) => library.createBook({ title: 'Ebb', structure, files }),
  'a move to the Archive': (library) => library.archiveBook('b1'),
  'a new manuscript': (library) => library.replaceManuscript('b1', { structure, files }),
};

/** The files of a bookshelf, but for what differs each time, lists made for people, and what the next opening clears. */
async function filesIn(root: string): Promise<Record<string, string>> {
  const masked = (text: string) => text.replaceAll(/\d{4}-\d\d-\d\dT[\d:.]+Z|\b[0-9a-f]{10}\b/g, '…');
  const files = Object.entries(await snapshot(root)).filter(([path]) => !/(_contents\.md|\.tmp)$/.test(path));
  return Object.fromEntries(files.map(([path, text]) => [masked(path), masked(text)]));
}

/** Runs `attempt` with each call failing in turn, and with each change reported as failed, until none is left to fail. */
async function withEachFault(attempt: (fault: Fault) => Promise<{ hasFailed: boolean }>): Promise<void> {
  for (const isDone of [false, true]) for (let place = 1; (await attempt({ place, isDone })).hasFailed; place++);
}

for (const [name, operation] of Object.entries(OPERATIONS))
  test(`${name} is done, or has changed nothing, as it says, whichever call to the disk fails`, async (t) => {
    t.mock.method(console, 'error', () => {});
    const attempt = async (fault: Fault) => {
      const { library, root } = await bookshelf(t, BOOK);
      await library.listBooks();
      const before = await filesIn(root);
      const { outcome, hasFailed } = await withFault(root, fault, () => operation(library));
      return { outcome, hasFailed, before, after: await filesIn(root) };
    };
    const { after: wanted } = await attempt({ place: Number.POSITIVE_INFINITY, isDone: false });
    await withEachFault(async (fault) => {
      const { outcome, hasFailed, before, after } = await attempt(fault);
      const said = outcome.status === 'rejected' ? `${outcome.reason}` : 'done';
      assert.deepEqual(after, said === 'done' ? wanted : before, `${JSON.stringify(fault)}: ${said}`);
      return { hasFailed };
    });
  });

test('details are stored together with the title that was changed with them, or not at all', async (t) => {
  t.mock.method(console, 'error', () => {});
  await withEachFault(async (fault) => {
    const { library, root } = await bookshelf(t, BOOK);
    await library.listBooks();
    const result = await withFault(root, fault, () => library.updateMeta('b1', { title: 'Ebb', author: 'Ada' }));
    const { manifest } = await library.getBook('b1');
    assert.ok(['Ebb by Ada', 'Tide by '].includes(`${manifest.title} by ${manifest.author}`), JSON.stringify(fault));
    return result;
  });
});

test('a book that could not be taken out of its series whole is taken out by another try', async (t) => {
  t.mock.method(console, 'error', () => {});
  await withEachFault(async (fault) => {
    const { library, root, json } = await bookshelf(t, {
      'Tide/book.json': { id: 'b1', title: 'Tide', seriesId: 's1', series: 'Seas', seriesNumber: '2' },
      'Tide/.spelling.json': { dictionary: ['brindle'] },
      '_Series/Seas/series.json': { id: 's1', name: 'Seas', books: [{ id: 'b1' }], sharedDictionary: true },
    });
    await library.listBooks();
    const result = await withFault(root, fault, () => library.characters.removeBookFromSeries('b1'));
    await library.characters.removeBookFromSeries('b1');
    const { seriesId, series, seriesNumber } = await json('Tide/book.json');
    assert.deepEqual([seriesId, series, seriesNumber], [undefined, '', ''], JSON.stringify(fault));
    assert.deepEqual((await json('_Series/Seas/series.json')).books, []);
    return result;
  });
});

test('a replacement that a power cut ended is taken back by the next look at the bookshelf that can do it', async (t) => {
  t.mock.method(console, 'error', () => {});
  await withEachFault(async (fault) => {
    const { library, root, read } = await bookshelf(t, {
      'Tide/book.json': BOOK['Tide/book.json'],
      'Tide/.manuscript-replaced-20260101-000000-000Z/chapters/a.md': 'The sea.',
    });
    const result = await withFault(root, fault, () => library.listBooks());
    await library.listBooks();
    assert.equal(await read('Tide/chapters/a.md'), 'The sea.', JSON.stringify(fault));
    return result;
  });
});

test('a book whose record cannot be reached as the bookshelf loads says so in words, and is looked for again', async (t) => {
  const { library, root } = await bookshelf(t, BOOK);
  const told = new Set<string>();
  const look = async () => {
    for (const card of (await library.listBooks()).active)
      if (card.broken) told.add(`${card.isPassing}: ${card.error}`);
  };
  for (let place = 1; (await withFault(root, { place, isDone: false, code: 'UNKNOWN' }, look)).hasFailed; place++);
  const sentence = '"book.json" cannot be reached. Connect its drive, or go online if a cloud drive keeps it.';
  assert.deepEqual([...told], [`true: ${sentence}`]);
});
