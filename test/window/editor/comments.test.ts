import assert from 'node:assert/strict';
import { mkdir, readFile, rename, rmdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { Transform } from '@tiptap/pm/transform';
import type { StickyNote } from '../../../src/shared/book/types.ts';
import type { Channel } from '../../../src/shared/channels/index.ts';
import { flushAll } from '../../../src/window/app/flush.ts';
import { IpcError, type ipcInvoke } from '../../../src/window/app/request.ts';
import { inTextOrder, newComment, savableComments } from '../../../src/window/editor/comments/comment.ts';
import { matchesIn } from '../../../src/window/editor/search/pattern.ts';
import { replaceMatches } from '../../../src/window/editor/search/replacing.ts';
import { placeMatch } from '../../../src/window/editor/search/searchLayer.ts';
import { chapterSchema } from '../../../src/window/editor/text/schema.ts';
import { blockTextOf, placedBlocks } from '../../../src/window/editor/text/textMap.ts';
import { copiesIn } from '../../main/library/shelf.ts';
import { openBook } from './openBook.ts';

Object.assign(globalThis, { document: {} });

const comment = (id: string, text: string): StickyNote => {
  const anchor = { quote: `The ${id}.`, prefix: '', suffix: '' };
  return { ...newComment(anchor), id, text, isNew: undefined } as StickyNote;
};

async function openComments(t: Parameters<typeof openBook>[0], chapterIds: string[]) {
  const book = await openBook(t, `| ${chapterIds.join(' ')} |`);
  const file = join(book.folder, '.notes.json');
  const chapters = chapterIds.map((chapterId) => {
    const comments = book.session.comments.of(chapterId);
    comments.open({
      bookId: 'tide',
      chapterId,
      chapterLabel: () => `Chapter ${chapterId}`,
      request: (async (channel: Channel, ...args: never) => {
        const reply = await book.program.ask(channel, ...(args as []));
        return reply.ok ? reply.data : Promise.reject(new IpcError(reply.error));
      }) as typeof ipcInvoke,
      toast: (message) => String(book.told.push(message)),
      copyText: async () => {},
    });
    return {
      comments,
      write: (id: string, text: string) => {
        const { list } = comments.getView();
        const isThere = list.some((one) => one.id === id);
        const updated = new Date().toISOString();
        comments.changeComments(
          isThere ? list.map((one) => (one.id === id ? { ...one, text, updated } : one)) : [...list, comment(id, text)],
        );
      },
      remove: (id: string) => comments.changeComments(comments.getView().list.filter((one) => one.id !== id)),
      shown: () => comments.getView().list.map(({ text }) => text),
    };
  });
  const onDisk = async (chapterId = chapterIds[0]!) => {
    const all = JSON.parse(await readFile(file, 'utf8'));
    return (all[chapterId] ?? []).map(({ text }: StickyNote) => text) as string[];
  };
  return { ...book, book, file, chapters, onDisk };
}

test('comments that the writer changes and that others add or delete come together, however late the answers are', async (t) => {
  const { book, file, chapters, onDisk } = await openComments(t, ['a']);
  const [a] = chapters;
  a!.write('sea', 'Cold?');
  a!.write('gull', 'Loud.');
  await a!.comments.flushComments();

  const all = JSON.parse(await readFile(file, 'utf8'));
  await writeFile(file, JSON.stringify({ a: [...all.a, comment('boat', 'Whose?')] }));
  const { promise, resolve } = Promise.withResolvers<void>();
  book.slow['book:notes:set a'] = promise;
  a!.write('sea', 'Cold and');
  const first = a!.comments.flushComments();
  await new Promise((done) => setTimeout(done, 50));
  a!.write('sea', 'Cold and grey?');
  a!.remove('gull');
  const second = a!.comments.flushComments();
  resolve();
  await Promise.all([first, second]);
  assert.deepEqual(a!.shown(), ['Cold and grey?', 'Whose?']);
  assert.deepEqual(await onDisk(), a!.shown());

  await writeFile(file, JSON.stringify({ a: [comment('boat', 'Whose?')] }));
  await book.session.takeChange({ bookId: 'tide', type: 'notes' });
  assert.deepEqual(a!.shown(), ['Whose?']);
  assert.equal(book.session.comments.getView().open.get('a'), 1);
});

test('a comment that the writer is in stays for what they type next, though others delete or resolve it', async (t) => {
  const { book, file, chapters, onDisk } = await openComments(t, ['a']);
  const { comments, write, shown } = chapters[0]!;
  const others = async (change: (comments: StickyNote[]) => StickyNote[]) => {
    const { a } = JSON.parse(await readFile(file, 'utf8'));
    await writeFile(file, JSON.stringify({ a: change(a) }));
    await book.session.takeChange({ bookId: 'tide', type: 'notes' });
  };
  write('gull', 'Loud.');
  write('sea', 'Cold');
  await comments.flushComments();
  comments.enterBox('sea');
  await others(([gull]) => [gull!]);
  assert.deepEqual(shown(), ['Loud.', 'Cold']);
  write('sea', 'Cold and grey?');
  await comments.flushComments();
  comments.leaveBox();
  assert.deepEqual([shown(), await onDisk()], [shown(), ['Loud.', 'Cold and grey?']]);

  comments.enterBox('gull');
  await others(([gull, sea]) => [{ ...gull!, resolved: true, updated: new Date().toISOString() }, sea!]);
  assert.equal(comments.openCount(), 2);
  comments.leaveBox();
  assert.equal(comments.openCount(), 1, 'nothing was typed');
});

test('comments that cannot be saved are kept beside the chapter, and saved as soon as they can be', async (t) => {
  const { book, folder, file, chapters, onDisk } = await openComments(t, ['a', 'b']);
  await mkdir(file);
  for (const { write, comments } of chapters) {
    write('sea', 'Cold?');
    await comments.flushComments();
    await comments.leave();
  }
  assert.match(
    book.told.join('\n'),
    /Notes could not be saved: .*\n.*in the comments on Chapter a could not be saved/s,
  );
  const kept = await Promise.all(
    (await copiesIn(folder)).map((name) => readFile(join(folder, '.versions', name), 'utf8')),
  );
  assert.deepEqual(kept, ['> The sea.\n\nCold?\n', '> The sea.\n\nCold?\n']);
  const unsaved = await book.session.comments.flush();
  assert.match(unsaved[1]!.what, /the comments on Chapter b/);
  assert.match(unsaved[1]!.keptAt!, /versions/);

  await rmdir(file);
  assert.deepEqual(await flushAll(), []);
  assert.deepEqual([await onDisk('a'), await onDisk('b')], [['Cold?'], ['Cold?']]);
  assert.deepEqual((await book.program.ask('keptEdits:list', 'tide')) as object, { ok: true, data: [] });
});

test('comments stay with their passages when words are replaced in a closed chapter', async (t) => {
  const { chapters } = await openComments(t, ['a']);
  const { comments } = chapters[0]!;
  const schema = chapterSchema();
  const paragraphs = ['Ahab stood alone.', 'Nobody saw Ahab. Ahab saw the sea.'];
  const before = schema.node(
    'doc',
    null,
    paragraphs.map((text) => schema.node('paragraph', null, schema.text(text))),
  );
  const quotes = ['Ahab', 'saw Ahab. Ahab saw', 'the sea', 'words that are gone'];
  comments.changeComments(
    quotes.map((quote) => ({ ...comment(quote, 'Why?'), quote, prefix: quote === 'Ahab' ? 'sea. ' : '' })),
  );
  const tr = new Transform(before);
  const matches = placedBlocks(before).flatMap((block) =>
    matchesIn(blockTextOf(block.node).text, /Ahab/g).map((match) => placeMatch(block, match)),
  );
  replaceMatches(tr, matches, 'Captain Ahub', {});
  comments.followText(tr);
  assert.deepEqual(
    comments.getView().list.map(({ quote }) => quote),
    ['Captain Ahub', 'saw Captain Ahub. Captain Ahub saw', 'the sea', 'words that are gone'],
  );
});

test('comments that go into another chapter are on disk there before they leave the first one', async (t) => {
  const { book, file, chapters, onDisk } = await openComments(t, ['a', 'b']);
  const [a, b] = chapters;
  a!.write('sea', 'Cold?');
  a!.write('gull', 'Loud.');
  b!.write('boat', 'Whose?');
  await book.session.comments.flush();
  const [sea] = a!.comments.getView().list;

  await rename(file, `${file}.away`);
  await mkdir(file);
  book.session.comments.move([sea!], 'b');
  await b!.comments.flushComments();
  assert.deepEqual(
    [a!.shown(), b!.shown()],
    [
      ['Cold?', 'Loud.'],
      ['Whose?', 'Cold?'],
    ],
    'they are not on disk yet',
  );

  await rmdir(file);
  await rename(`${file}.away`, file);
  await flushAll();
  assert.deepEqual([await onDisk('a'), await onDisk('b')], [['Loud.'], ['Whose?', 'Cold?']]);
  assert.deepEqual([a!.shown(), b!.shown()], [['Loud.'], ['Whose?', 'Cold?']]);
});

test('a new comment that says nothing is not saved, unless the writer is at it', () => {
  const [empty, said] = [newComment({ quote: 'a', prefix: '', suffix: '' }), { ...comment('b', 'Yes'), isNew: true }];
  const ids = (list: { id: string }[]) => list.map(({ id }) => id);
  assert.deepEqual(ids(savableComments([empty, said, comment('c', '')])), ['b', 'c']);
  assert.deepEqual(
    savableComments([empty], empty.id),
    [{ ...empty, isNew: undefined }].map(({ isNew: _, ...rest }) => rest),
  );
  const [old, late] = [
    { ...comment('old', ''), created: '2024' },
    { ...comment('late', ''), created: '2025' },
  ];
  assert.deepEqual(ids(inTextOrder([late, old, said], ['b'])), ['b', 'old', 'late']);
});
