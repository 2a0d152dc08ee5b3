import { mkdirSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { Library } from '../../../src/main/library/index.ts';
import { allChapters } from '../../../src/shared/book/structure/index.ts';

/**
 * Run to be killed: changes the book "b1" of the bookshelf given as the argument in every way that keeps its words, on
 * and on, and prints each change as it begins.
 */
const root = process.argv[2]!;
const bin = join(root, '../bin');
mkdirSync(bin, { recursive: true });
const library = new Library({
  getRoot: () => root,
  moveToTrash: (path) => rename(path, join(bin, `${Date.now()}-${Math.random()}-${basename(path)}`)),
});

const any = <Item>(items: readonly Item[]): Item => items[Math.floor(Math.random() * items.length)]!;
const title = () => any(['Tide', 'Ebb', 'High Water', 'The Sea, the Sea', 'Spring Tide']);
const chapters = async () => allChapters((await library.getBook('b1')).manifest).map(({ chapter }) => chapter);

const changes = {
  async save() {
    const { id } = any(await chapters());
    const { md } = await library.readChapter('b1', id);
    await library.writeChapter('b1', id, `${md.slice(0, 2000)}\n\nMore of it.`, { base: md });
  },
  retitle: async () => library.structureOp('b1', { type: 'update', id: any(await chapters()).id, title: title() }),
  move: async () =>
    library.structureOp('b1', { type: 'move', id: any(await chapters()).id, direction: any(['up', 'down']) }),
  rename: () => library.renameBook('b1', title()),
  details: () => library.updateMeta('b1', { author: title(), title: title() }),
  pin: () => library.setPinned('b1', true),
  archive: () => library.archiveBook('b1'),
  restore: () => library.restoreBook('b1', title()),
  open: () => library.openBook('b1'),
  async replace() {
    const { texts } = await library.loadAllChapters('b1');
    const body = Object.values(texts).map((md) => ({ title: title(), md }));
    await library.replaceManuscript('b1', { structure: { body }, patch: { title: title() } });
  },
};

for (;;) {
  const [name, change] = any(Object.entries(changes));
  console.log(name);
  await change().catch((error) => {
    if (!['EXISTS', 'ARCHIVED'].includes(error.code)) console.log(error);
  });
}
