import assert from 'node:assert/strict';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { chapterLeft } from '../../../src/window/editor/saving/lastSaves.ts';
import { snapshot } from '../../main/library/shelf.ts';
import { randomFrom } from '../../shared/book/markdown/roundTrip.ts';
import { openBook } from './openBook.ts';

/** More of them for a long run by hand: `ROUNDS=500`. */
const ROUNDS = Number(process.env.ROUNDS ?? 8);

test('whatever a writer and other programs do to a book, and whatever gets lost on the way, each word is still somewhere', async (t) => {
  const random = randomFrom(2027);
  const oneOf = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)] as Item;

  let made = 0;
  for (let round = 0; round < ROUNDS; round++) {
    const book = await openBook(t, '| a b |');
    const { session, program } = book;
    book.fate = () => (random() < 0.95 ? 'answered' : oneOf(['lost', 'unanswered']));
    const words: string[] = [];
    const story: string[] = [];
    const records: string[] = [];
    const opened = new Set<string>();
    session.subscribe(() => opened.add(session.getView().chapter?.id ?? ''));
    /** Adds a new word to a text, and hands it to whoever writes it. */
    const addWord = (text: string, write: (text: string) => void) => {
      const word = `word${++made}.`;
      const more = `${text.trimEnd()} ${word}\n`;
      write(more);
      words.push(word);
      story.push(`  ${word}`);
      return more;
    };
    const anyChapter = () => oneOf(session.getView().places)!.chapter;

    const deeds = {
      type: async () => session.getView().chapter && addWord(book.text, book.type),
      async add() {
        const added = session.addChapter('body');
        addWord(book.typedAhead, (text) => {
          book.typedAhead = text;
        });
        await added;
      },
      typeOn: async () => session.typesOn(),
      open: () => session.openChapter(anyChapter().id),
      save: () => session.flushEditor(),
      reload: () => session.reload({ flush: oneOf([true, false]) }),
      chooseTheirs: () => book.choose(true),
      chooseMine: () => book.choose(false),
      retitle: () =>
        session.applyStructureOp({ type: 'update', id: anyChapter().id, title: oneOf(['Ebb', 'Flow', 'Spring']) }),
      async renameBook() {
        await program.library.renameBook('tide', oneOf(['Tide', 'Ebb'])).catch(() => {}); // its record cannot be read now
        await session.reload();
      },
      async otherProgramWrites() {
        const { id, file: name } = anyChapter();
        const file = join((await program.library.locate('tide')).dir, name);
        let md: string;
        try {
          md = addWord(readFileSync(file, 'utf8'), (text) => writeFileSync(file, text));
        } catch {
          return; // the file has just got another name
        }
        // The watcher tells of it sooner or later.
        if (oneOf([true, false])) await session.takeChange({ bookId: 'tide', type: 'chapter', chapterId: id, md });
      },
      /** An older one, one with ids of its own, or one that cannot be read for a moment. Sometimes it is deleted, too. */
      async otherProgramWritesRecord() {
        const told = () => session.takeChange({ bookId: 'tide', type: 'manifest' });
        const file = join((await program.library.locate('tide')).dir, 'book.json');
        try {
          const whole = readFileSync(file, 'utf8');
          records.push(whole);
          const withNewIds = whole.replaceAll(/("type": "chapter",\s*"id": ")[^"]*/g, (_, start) => start + ++made);
          const damaged = oneOf(['', `<<<<<<< HEAD\n${whole}`]);
          const next = oneOf([oneOf(records), withNewIds, damaged]);
          writeFileSync(file, next);
          if (oneOf([true, false])) await told();
          if (next === damaged) writeFileSync(file, whole);
          else if (oneOf([true, false, false])) rmSync(file);
        } catch {
          return; // the book's folder has just got another name
        }
        await told();
      },
    };
    const usual = ['type', 'type', 'otherProgramWrites', 'otherProgramWrites'] as const;
    const underWay: Promise<unknown>[] = [];
    for (let step = 0; step < 40; step++) {
      if (!session.getView().places.length) break; // a lost answer can lead back to the bookshelf
      const name = oneOf([...usual, ...(Object.keys(deeds) as (keyof typeof deeds)[])]);
      story.push(`${name} (${words.length} words, in ${session.getView().chapter?.id})`);
      const deed = deeds[name]();
      underWay.push(deed);
      if (oneOf([true, false])) await deed;
      else await sleep(random() * 3);
    }
    await Promise.all(underWay);
    await session.openChapter(undefined);
    for (const id of opened) await chapterLeft('tide', id);
    const files = await snapshot(dirname(program.library.root()));
    const found = [...Object.values(files), ...book.clipboard, ...book.told].join('\n');
    assert.deepEqual(
      words.filter((word) => !found.includes(word)),
      [],
      [...story, ...book.told].join('\n'),
    );
  }
});
