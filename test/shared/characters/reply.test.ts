import assert from 'node:assert/strict';
import { test } from 'node:test';
import { CORE_SECTIONS, newEntryText, parseEntry } from '../../../src/shared/characters/entry.ts';
import {
  bundleText,
  isUnfinished,
  joinEntry,
  looksLikeBundle,
  parseBundle,
  sortFiles,
  tidyEntry,
} from '../../../src/shared/characters/reply/index.ts';

const entry = (name: string) => `---\nname: ${name}\n---\n\n## Quirks\n\nHums.`;
const read = (reply: string) => parseBundle(reply).map(({ path, text }) => [path, text.trimEnd()]);

test('a reply with mark lines is whole when the last one says so', () => {
  const file = `=== characters/ann.md ===\n${entry('Ann')}`;
  const cases: [reply: string, isUnfinished: boolean][] = [
    [file, true],
    [`${file}\n=== continued ===\n`, true],
    [`${file}\n=== continued ===\n\ncontinue\n\n${file}\n=== **End** ===\n\nDone!`, false],
    [`${file}\n=== end ===`, false],
    [entry('Ann'), false],
  ];
  for (const [reply, expected] of cases) assert.equal(isUnfinished(reply), expected, reply);
});

test('what is written as a bundle is read back, and every file of several answers with the chat between them', () => {
  const files = [
    { rel: 'characters/ann.md', text: entry('Ann') },
    { rel: 'notes/pov.md', text: '- Ch. 1: Ann\n' },
  ];
  const bundle = bundleText(files);
  const expected = [
    ['characters/ann.md', entry('Ann')],
    ['notes/pov.md', '- Ch. 1: Ann'],
  ];
  assert.deepEqual(read(bundle), expected);
  assert.ok(looksLikeBundle(bundle));
  const [first, second] = expected as [[string, string], [string, string]];
  const answers = [
    'Here you are!',
    '```text',
    ` ====  **characters\\ann.md** ===\t`,
    '```markdown',
    first[1],
    '=== continued ===',
    'continue',
    'Of course:',
    '=== `notes/pov.md` ===',
    '',
    second[1],
    '```',
    'That was all.',
    '=== END OF FILES ===',
    'Shall I go on?',
  ];
  assert.deepEqual(read(answers.join('\r\n')), expected);
});

test('what only resembles a mark line is text, and a file without text is none', () => {
  const long = `=== ${'a'.repeat(290)}.md ===`;
  assert.equal(long.length, 301);
  const cases: [reply: string, files: [string, string][]][] = [
    [`=== a.md ===\nx\n${long}\n=== note ===`, [['a.md', `x\n${long}\n=== note ===`]]],
    [
      '=== a.md ===\n\n=== a.md ===\nx\n=== a.md ===\ny',
      [
        ['a.md', 'x'],
        ['a.md', 'y'],
      ],
    ],
    ['Nothing here.', []],
  ];
  for (const [reply, files] of cases) assert.deepEqual(read(reply), files);
});

test('entries without mark lines are told by their headers', () => {
  const reply = `Sure.\n\n\`\`\`\n${entry('Ann Lee')}\n\`\`\`\n---\n\nid: bob\n---\ntext\n`;
  assert.deepEqual(read(reply), [
    ['characters/ann-lee.md', entry('Ann Lee')],
    ['characters/bob.md', '---\n\nid: bob\n---\ntext'],
  ]);
  assert.ok(looksLikeBundle(reply));
  assert.ok(!looksLikeBundle('# Cast\n\n---\n\nAnn: a pilot\n\n=== a b.md ==='));
});

test('files are sorted by name, in whatever folder a zip has them', () => {
  const file = (path: string, text = entry('A')) => ({ path, text });
  const sorted = sortFiles([
    file('top/characters/ann.md'),
    file('top/notes/POV.TXT', 'p'),
    file('Rulings.markdown', 'r'),
    file('characters/pov.md'),
    file('notes/ann.md'),
    file('readme.md', 'Hello'),
  ]);
  assert.deepEqual(
    sorted.entries.map(({ path }) => path),
    ['top/characters/ann.md', 'characters/pov.md'],
  );
  assert.deepEqual(sorted.notes, [
    { page: 'pov', text: 'p' },
    { page: 'rulings', text: 'r' },
  ]);
  assert.deepEqual(sorted.ignored, ['notes/ann.md', 'readme.md']);
});

const BOOKS = ['One', 'Two'];

test('an AI’s entry is brought into the format without a change to what it says', () => {
  const written = [
    '---\nname: Ann\naliases: Annie, A.\nimportance: Main\nmbti:\n---\n',
    '## In *two*:\n\nLater.\n\n## QUIRKS:\n\nHums.\n\n## Secrets\n\n## In One\n\n## Own\n\nMine.',
    '## Background\n\n## Background\n\nA pilot.\n\n## Quirks\n\nSings.',
  ].join('\n');
  const { header, sections } = tidyEntry(written, { books: BOOKS, profiles: { mbti: true } });
  assert.deepEqual(Object.fromEntries(header), {
    name: 'Ann',
    aliases: ['Annie', 'A.'],
    importance: 'principal',
    mbti: 'Not established',
  });
  assert.deepEqual(
    sections.map(({ heading }) => heading),
    [...CORE_SECTIONS, 'In Two', 'Own'],
  );
  const bodies = Object.fromEntries(sections.map(({ heading, body }) => [heading, body]));
  assert.deepEqual([bodies.Quirks, bodies.Background], ['Hums.\n\nSings.', 'A pilot.']);
});

const joined = (mine: string, theirs: string, addBelow?: string[]) =>
  joinEntry(mine, tidyEntry(theirs, { books: BOOKS, profiles: {} }), { books: BOOKS, ...(addBelow && { addBelow }) });

test('an update adds to the writer’s entry and changes no word of it', () => {
  const mine = newEntryText({ id: 'ann', name: 'Ann' })
    .replace('## Quirks\n\nNot established', '## Quirks\n\nHums a lot.')
    .replace('## Background\n\nNot established', '## Background\n\nBorn at sea. Sails.')
    .replace('## Primary role\n\nNot established', '## Primary role\n\nA pilot.');
  const theirs = [
    '---\nname: Annie\naliases: [ANN, Annie]\n---\n## Quirks\n\nHums  a lot.\n\nSings,\ntoo.',
    '## Background\n\nBorn at sea.',
    '## Primary role\n\nA smuggler.',
    '## Relationships\n\nBob.',
    '## In Three\n\nGone.',
    '## In Two\n\nBack.',
  ].join('\n\n');
  const { text, changes } = joined(mine, theirs);
  assert.deepEqual(
    changes.map(({ kind, heading, text, applied }) => [kind, heading, text, applied]),
    [
      ['aliases', 'aliases', 'Annie', true],
      ['differs', 'Primary role', 'A smuggler.', false],
      ['extended', 'Quirks', 'Sings,\ntoo.', true],
      ['filled', 'Relationships', 'Bob.', true],
      ['added', 'In Two', 'Back.', true],
      ['unknown', 'In Three', 'Gone.', false],
    ],
  );
  const expected = mine
    .replace('aliases: []', 'aliases: [Annie]')
    .replace('Hums a lot.', 'Hums a lot.\n\nSings,\ntoo.')
    .replace('## Relationships\n\nNot established', '## Relationships\n\nBob.\n\n## In Two\n\nBack.');
  assert.equal(text, expected);
  assert.deepEqual(joined(text, theirs).text, text);
  assert.match(joined(mine, theirs, ['Primary role']).text, /A pilot\.\n\nA smuggler\./);
});

test('a header and an order of the writer’s own stay as they are', () => {
  const mine = '---\nname: "Ann"\nid: ann\n---\n\nFree text.\n\n## Own\n\nx\n\n## Quirks\n\nHums.\n';
  const { text, changes } = joined(mine, '---\nname: Annie\n---\n## Background\n\nA pilot.');
  assert.equal(text, `${mine}\n## Background\n\nA pilot.\n`);
  assert.deepEqual(changes[0], { kind: 'aliases', heading: 'aliases', text: 'Annie', applied: false });
  assert.equal(parseEntry(text).header.get('name'), 'Ann');
});
