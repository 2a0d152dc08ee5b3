import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseEntry } from '../../../src/shared/characters/entry.ts';
import {
  type EntryJob,
  type PromptContext,
  promptFiles,
  readPrompt,
  webPrompt,
  writePrompt,
} from '../../../src/shared/characters/prompts/index.ts';
import { parseBundle } from '../../../src/shared/characters/reply/index.ts';
import { validateEntry } from '../../../src/shared/characters/validate.ts';

const SERIES: PromptContext = {
  kind: 'series',
  name: 'Tides',
  folder: '_Series/Tides',
  books: [
    { id: 'one', title: 'One', folder: 'One' },
    { id: 'two', title: 'Two', folder: '' },
  ],
  formerTitles: ['Old'],
  profiles: { mbti: true, enneagram: true, strengths: true },
  portraitStyle: { preset: 'comic', custom: '' },
};
const BOOK: PromptContext = {
  ...SERIES,
  kind: 'book',
  name: 'One',
  folder: 'One',
  books: SERIES.books.slice(0, 1),
  formerTitles: [],
  profiles: { mbti: false, enneagram: false, strengths: false },
};

test('the example entry that an AI is shown passes the check that its own entries must pass', () => {
  for (const context of [SERIES, BOOK, { ...BOOK, books: [] }]) {
    const text = promptFiles(context)['characters-format.md']!;
    const example = /```markdown\n([\s\S]*?)\n```/.exec(text)![1]!;
    const books = context.books.length ? context.books.map(({ title }) => title) : [context.name];
    const check = { id: 'marit-fenn', books, profiles: context.profiles, strict: true };
    const { errors, warnings } = validateEntry(example, check);
    assert.deepEqual([errors, warnings], [[], []]);
    assert.equal(parseEntry(example).header.has('mbti'), context.profiles.mbti);
  }
});

test('agents are told where the books are, and of a series what is away and where to begin', () => {
  const ofSeries = promptFiles(SERIES);
  const ofBook = promptFiles(BOOK);
  assert.match(ofSeries['characters-generate.md']!, /2\. \*Two\*: not on this computer.*\(book id `two`\)/);
  assert.match(ofSeries['characters-generate.md']!, /A whole series is long/);
  assert.doesNotMatch(promptFiles({ ...SERIES, books: BOOK.books })['characters-generate.md']!, /long to read/);
  assert.match(ofSeries['characters-format.md']!, /\*One\*, \*Two\*, \*Old\*/);
  assert.match(ofSeries['characters-portrait.md']!, /`comic`: "A comic-book portrait[\s\S]*\*Two\*: `two`/);
  assert.match(ofBook['characters-portrait.md']!, /No book portraits/);
  for (const text of Object.values({ ...ofSeries, ...ofBook })) assert.doesNotMatch(text, /undefined|\n{3}|false/);
});

test('a chat AI updates only what the file holds, and its example reply can be read', () => {
  const options = { job: 'update', book: 'Two', upload: 'two.txt', chapters: 'only Chapter 3' } as const;
  const build = webPrompt(SERIES, options);
  const update = webPrompt(SERIES, { ...options, entries: 4 });
  assert.match(build, /^Please build .*\*Two\* is book 2 of 2/);
  assert.match(update, /^Please update [\s\S]*first the 4 entries[\s\S]*only Chapter 3/);
  const paths = parseBundle(/```text\n[\s\S]*?```/.exec(update)![0]).map(({ path }) => path);
  assert.deepEqual(paths, ['characters/marit-fenn.md', 'notes/pov.md']);
});

test('the questions of a run hold what is known, and no gap for what is not', () => {
  const { user } = readPrompt({
    book: 'One',
    heading: 'Chapter 1',
    text: 'Sea.',
    known: [{ name: 'Ann', aliases: ['A'] }],
  });
  assert.equal(
    user,
    'Book: One. Chapter: Chapter 1.\n\nPeople already known:\n- Ann (also: A)\n\n<chapter>\nSea.\n</chapter>',
  );
  const job: EntryJob = {
    id: 'ann',
    name: 'Ann',
    aliases: [],
    unnamed: false,
    importance: 'minor',
    notes: [{ where: '(ch. 1)', field: 'Quirks', text: 'Hums.' }],
    pov: [],
    existing: false,
  };
  const first = writePrompt(BOOK, job).user;
  assert.match(first, /importance: minor\n\nWrite every section/);
  assert.ok(first.endsWith('(chapter):\n- (ch. 1) Quirks: Hums.'));
  const again = writePrompt(
    SERIES,
    { ...job, existing: true, pov: ['(One, ch. 1)'] },
    { text: 'x', faults: ['No id.'] },
  );
  assert.match(
    again.user,
    /Point of view in: \(One, ch. 1\)\n\nYour previous[^\n]*\n- No id\.[\s\S]*\nx\n<\/previous_answer>$/,
  );
});
