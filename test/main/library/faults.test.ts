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

const OPERATIONS: Record<string, (library: Library) => Promise<unknown>> = {
  'a save': (library) => library.writeChapter('b1', 'a', 'The sea, again.'),
  'the removal of comments': (library) => library.saveNotes('b1', 'a', []),
  'a cover': (library) => library.setCover('b1', Buffer.from('picture')),
  'a new book': (library) => library.createBook({ title: 'Ebb', structure }),
  'a move to the Archive': (library) => library.archiveBook('b1'),
  'a new manuscript': (library) => library.replaceManuscript('b1', { structure }),
};

/** The files of a bookshelf, but for what differs each time, lists made for people, and what the next opening clears. */
async function filesIn(root: string): Promise<Record<string, string>> {
  const masked = (text: string) => text.replaceAll(/\d{4}-\d\d-\d\dT[\d:.]+Z|\b[0-9a-f]{10}\b/g, '…');
  const files = Object.entries(await snapshot(root)).filter(([path]) => !/(_contents\.md|\.tmp)$/.test(path));
  return Object.fromEntries(files.map(([path, text]) => [masked(path), masked(text)]));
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
    for (const isDone of [false, true])
      for (let place = 1; ; place++) {
        const { outcome, hasFailed, before, after } = await attempt({ place, isDone });
        if (!hasFailed) break;
        const said = outcome.status === 'rejected' ? `${outcome.reason}` : 'done';
        assert.deepEqual(after, said === 'done' ? wanted : before, `${isDone ? 'change' : 'call'} ${place}: ${said}`);
      }
  });
