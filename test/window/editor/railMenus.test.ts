import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { allChapters, allParts } from '../../../src/shared/book/structure/index.ts';
import { newComment } from '../../../src/window/editor/comments/comment.ts';
import { RailActions } from '../../../src/window/editor/rail/railActions.ts';
import { addMenu, chapterMenu, partMenu } from '../../../src/window/editor/rail/railMenus.ts';
import type { DialogService } from '../../../src/window/kit/dialogService.ts';
import type { MenuAction, MenuItems } from '../../../src/window/kit/Menu.tsx';
import { openBook } from './openBook.ts';

const rowsOf = (menu: MenuItems) => menu.filter((item): item is MenuAction => !!item && 'label' in item);

/** The rail of a book, whose questions the writer answers with `answer`: a text, an option's id, or true. */
async function openRail(t: TestContext, names: string, at?: string) {
  const book = await openBook(t, names, { ...(at && { at }) });
  const rail = { answer: undefined as unknown, questions: [] as Record<string, unknown>[] };
  const ask = async (question: object) => {
    rail.questions.push({ ...question });
    return rail.answer;
  };
  const dialogs = { prompt: ask, confirm: ask, choose: ask } as unknown as DialogService;
  const actions = new RailActions(book.session, dialogs, () => '');
  const manifest = () => book.session.getView().book!.manifest;
  const menus = {
    add: (section: 'front' | 'body' | 'back') => addMenu(section, actions),
    chapter: (id: string) =>
      chapterMenu(allChapters(manifest()).find(({ chapter }) => chapter.id === id)!.chapter, actions),
    part: (id: string) => partMenu(allParts(manifest()).find((part) => part.id === id)!, actions),
  };
  return Object.assign(rail, {
    book,
    menus,
    async choose(menu: MenuItems, label: string, answer?: unknown) {
      rail.answer = answer;
      await rowsOf(menu)
        .find((row) => row.label === label)!
        .onClick();
      return book.record();
    },
  });
}

test('every change that the rail offers ends in the tree that it promises', async (t) => {
  const rail = await openRail(t, 'f | a P(b c) Q() d | z', 'b');
  const { add, chapter, part } = rail.menus;
  const steps: [menu: () => MenuItems, row: string, answer: unknown, record: RegExp | string][] = [
    [() => chapter('b'), 'Move up', undefined, 'f | a b P(c) Q() d | z'],
    [() => chapter('b'), 'Main text', undefined, 'f | a P(c) Q() d b | z'],
    [() => chapter('b'), 'Part Two: Q', undefined, 'f | a P(c) Q(b) d | z'],
    [() => part('Q'), 'Move part up', undefined, 'f | a Q(b) P(c) d | z'],
    [() => chapter('a'), 'Rename…', 'Dawn', 'f | a=Dawn Q(b) P(c) d | z'],
    [() => chapter('a'), 'Rename…', null, 'f | a=Dawn Q(b) P(c) d | z'],
    [() => chapter('a'), 'Not numbered (main text)', undefined, 'f | -a=Dawn Q(b) P(c) d | z'],
    [() => chapter('b'), 'Add part after this chapter', 'New', /^f \| -a=Dawn Q\(b\) \w+=New\(\) P\(c\) d \| z$/],
    [() => chapter('d'), 'Delete chapter…', false, /d \| z$/],
    [() => chapter('d'), 'Delete chapter…', true, /P\(c\) \| z$/],
    [() => part('P'), 'Delete part…', 'keep', /c \| z$/],
    [() => part('Q'), 'Delete part…', 'all', /^f \| -a=Dawn \w+=New\(\) c \| z$/],
    [() => add('front'), 'Epigraph', undefined, /^f \w+=Epigraph \|/],
    [() => add('back'), 'Custom page…', 'Maps', /\| z \w+=Maps$/],
  ];
  for (const [menu, row, answer, record] of steps) {
    const now = await rail.choose(menu(), row, answer);
    if (typeof record === 'string') assert.equal(now, record, row);
    else assert.match(now, record, row);
  }
});

test('new chapters stand where the writer asked for them, and open', async (t) => {
  const rail = await openRail(t, '| a P(b) Q() | z', 'b');
  const added = async (menu: MenuItems, row: string) => {
    const record = await rail.choose(menu, row);
    const id = rail.book.session.getView().chapter!.id;
    return record.replaceAll(`${id}=`, 'new').replaceAll(/\w{10}=/g, '·');
  };
  const { add, chapter, part } = rail.menus;
  assert.equal(await added(part('Q'), 'Add chapter to this part'), '| a P(b) Q(new) | z');
  assert.equal(await added(add('body'), 'New chapter before current'), '| a P(b) Q(new ·) | z');
  assert.equal(await added(part('Q'), 'Add chapter to this part'), '| a P(b) Q(· · new) | z');
  assert.equal(await added(chapter('a'), 'Add chapter before'), '| new a P(b) Q(· · ·) | z');
  await rail.book.session.openChapter('z');
  const labels = rowsOf(add('body')).map(({ label }) => label);
  assert.deepEqual(labels, ['New chapter at end', 'New part']);
});

test('a menu says where a chapter is and how it is numbered, and does not do that again', async (t) => {
  const rail = await openRail(t, 'f | a P(b) Q() | z');
  const states = (id: string) =>
    rowsOf(rail.menus.chapter(id))
      .filter(({ checked }) => checked !== undefined)
      .map(({ label, checked, disabled }) => `${checked ? '✓' : ''}${disabled ? '-' : ''}${label}`);
  const numbered = ['✓Numbered', 'Not numbered (main text)'];
  const places = ['Front matter', 'Main text', 'Part One: P', 'Part Two: Q', 'Back matter'];
  const at = (place: string) => places.map((label) => (label === place ? `✓-${label}` : label));
  assert.deepEqual(states('a'), [...at('Main text'), ...numbered]);
  assert.deepEqual(states('b'), [...at('Part One: P'), ...numbered]);
  assert.deepEqual(states('f'), at('Front matter'));

  rail.book.answered.length = 0;
  await rail.choose(rail.menus.chapter('a'), 'Numbered');
  assert.deepEqual(rail.book.answered, []);
});

test('before something is deleted the writer reads what it is', async (t) => {
  const rail = await openRail(t, '| a P(b c) Q() |');
  const { chapter, part } = rail.menus;
  await rail.choose(chapter('a'), 'Delete chapter…', false);
  await rail.choose(part('P'), 'Delete part…', null);
  await rail.choose(part('Q'), 'Delete part…', null);
  const [one, two, three] = rail.questions as { title: string; message: string; options: { id: string }[] }[];
  assert.match(one!.message, /^Delete "Chapter 1: a" \(4 words\)\?\n\nThe chapter file [^\n]* automatically\.$/);
  for (const [comments, told] of [
    [['Why?'], 'Its 1 open comment goes with it.'],
    [['Why?', 'Who?'], 'Its 2 open comments go with it.'],
  ] as const) {
    const anchor = { quote: 'was', prefix: '', suffix: '' };
    const notes = comments.map((text) => ({ ...newComment(anchor), text }));
    rail.book.session.comments.of('a').changeComments([...notes, { ...notes[0]!, id: 'done', resolved: true }]);
    await rail.choose(chapter('a'), 'Delete chapter…', false);
    assert.equal((rail.questions.at(-1) as { message: string }).message.split('\n\n')[2], told);
  }
  rail.book.session.comments.of('b').changeComments([newComment({ quote: 'was', prefix: '', suffix: '' })]);
  await rail.choose(part('P'), 'Delete part…', null);
  const { options } = rail.questions.at(-1) as { options: { detail: string }[] };
  assert.match(options[1]!.detail, /^Chapter files [^.]*\. Their 1 open comment goes with them\.$/);
  assert.deepEqual([two!.title, two!.message], ['Delete Part One: P?', 'This part contains 2 chapters.']);
  assert.deepEqual(
    three!.options.map(({ id }) => id),
    ['keep'],
  );
});

test('“Rename…” begins with the title that the writer has just given, although it is not stored yet', async (t) => {
  const { book, menus, choose, questions } = await openRail(t, '| a |');
  const renaming = book.session.rename('a', 'Dawn');
  await choose(menus.chapter('a'), 'Rename…', 'Dawn');
  await renaming;
  assert.equal(questions.at(-1)!.value, 'Dawn');
  assert.equal(await book.record(), '| a=Dawn |');
});
