import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  addToHeaderList,
  editedText,
  retitleEntry,
  setSectionText,
  sortSections,
  visibleSections,
} from '../../../src/shared/characters/edit.ts';
import { newEntryText, parseEntry, serializeEntry } from '../../../src/shared/characters/entry.ts';

const headings = (text: string) => parseEntry(text).sections.map(({ heading }) => heading);
const books = ['One', 'Two', 'Three'];

test('a section is written where it stands or where the format puts it, and nothing else changes', () => {
  const text =
    `${newEntryText({ id: 'ann', name: 'Ann' })}\n## In One\n\nOdd   spacing\n\n\n## Notes\n\nx\n`.replaceAll(
      '\n',
      '\r\n',
    );
  const edited = setSectionText(`\uFEFF${text}`, 'quirks', '## Quirks\n\nHums.');
  assert.equal(edited, text.replace(/(## Quirks\r\n\r\n)Not established/, '$1Hums.'));
  assert.deepEqual(headings(setSectionText(text, 'Secrets', 'x')).slice(7), [
    'Relationships',
    'Secrets',
    'In One',
    'Notes',
  ]);
  assert.deepEqual(headings(setSectionText(text, 'My own', 'x')).slice(-2), ['My own', 'Notes']);
  assert.deepEqual(headings(setSectionText(text, 'In Two', 'x', books)).slice(-3), ['In One', 'In Two', 'Notes']);
  assert.equal(setSectionText('---\nid: a\n---\n\n\n', 'Notes', 'x'), '---\nid: a\n---\n\n## Notes\n\nx\n');
  assert.throws(() => setSectionText(text, 'Notes', 'x\n## Secrets\ny'), { code: 'HEADING_IN_BODY' });
  assert.ok(setSectionText(text, 'Notes', '### Fine\ny').endsWith('### Fine\r\ny\r\n'));
});

test('what a form changes in an entry leaves every other line as it is', () => {
  const text = `---
# Age 31, check with Mira
id: ann
name:   'Ann'
aliases:
  - Annie
  # not in book two
  - Nan

group: Mill
strengths:
  [
    Ease,
    Calm,
  ]
---
Before.
## Quirks ##
Hums.


##  Secrets

None


## In One
x
`;
  const entry = parseEntry(text);
  const section = (at: number, change: object) => ({
    ...entry,
    sections: entry.sections.map((one, place) => (place === at ? { ...one, ...change } : one)),
  });
  const field = (key: string, value: string | string[]) => ({
    ...entry,
    header: new Map([...entry.header, [key, value]]),
  });
  const without = (key: string) => ({ ...entry, header: new Map([...entry.header].filter(([name]) => name !== key)) });
  const cases: [changed: typeof entry, from: string, to: string][] = [
    [entry, '', ''],
    [section(0, { body: 'Hums.\n\nSings. ' }), '##\nHums.\n\n\n', '##\n\nHums.\n\nSings. \n\n'],
    [section(1, { heading: 'The knock' }), '##  Secrets', '## The knock'],
    [section(2, { body: '' }), 'One\nx\n', 'One\n'],
    [{ ...entry, sections: entry.sections.toSpliced(1, 1) }, '##  Secrets\n\nNone\n\n\n', ''],
    [{ ...entry, sections: [...entry.sections, { heading: 'Notes', body: 'y' }] }, 'x\n', 'x\n\n## Notes\n\ny\n'],
    [field('name', 'Anna'), "name:   'Ann'", 'name: Anna'],
    [field('aliases', ['Nan']), '\n  - Annie\n  # not in book two\n  - Nan', ' [Nan]\n  # not in book two'],
    [field('mbti', 'INTJ'), 'Mill\n', 'Mill\nmbti: INTJ\n'],
    [field('importance', 'minor'), '- Nan\n\n', '- Nan\n\nimportance: minor\n'],
    [without('group'), 'group: Mill\n', ''],
    [field('strengths', ['Ease', 'Wit']), '\n  [\n    Ease,\n    Calm,\n  ]', ' [Ease, Wit]'],
  ];
  for (const [changed, from, to] of cases) {
    for (const end of ['\n', '\r\n'])
      assert.equal(editedText(text.replaceAll('\n', end), changed), text.replace(from, to).replaceAll('\n', end));
    const { header, sections } = parseEntry(editedText(text, changed));
    assert.deepEqual(header, changed.header);
    assert.deepEqual(
      sections,
      changed.sections.map((section) => ({ ...section, body: section.body.trimEnd() })),
    );
  }
  const pasted = editedText(text, section(0, { body: 'Hums.\n## Youth\n#No' }));
  assert.equal(pasted, text.replace('##\nHums.\n\n\n', '##\n\nHums.\n### Youth\n#No\n\n'));
});

test('a name joins a header list on its own line', () => {
  const entry = (...lines: string[]) => ['---', 'id: a', 'name: Ann', ...lines, '---', '', 'text  '].join('\n');
  const cases: [before: string, key: string, value: string, after: string | undefined][] = [
    [entry('aliases: [A]'), 'aliases', 'b, c', entry('aliases: [A, "b, c"]')],
    [entry('aliases: [A]'), 'aliases', 'A', entry('aliases: [A]')],
    [entry('group: x'), 'aliases', 'A', entry('aliases: [A]', 'group: x')],
    [entry('aliases:', '  - A', 'group: x'), 'nomatch', 'A', entry('aliases:', '  - A', 'nomatch: [A]', 'group: x')],
    [entry('aliases:', '  - A', '- B'), 'aliases', '$&', entry('aliases: [A, B, $&]')],
    [entry('aliases:', '  [', '    A,', '  ]', 'group: x'), 'aliases', 'B', entry('aliases: [A, B]', 'group: x')],
    [entry('aliases: Bob'), 'aliases', 'A', undefined],
    [entry('aliases:', '  - A', '', '- B'), 'aliases', 'C', undefined],
    ['no header', 'aliases', 'A', undefined],
  ];
  for (const [before, key, value, after] of cases) assert.equal(addToHeaderList(before, key, value), after);
});

test("a book's new title goes into its headings only", () => {
  const text = '---\n---\r\n## In *Old* ##\r\nIn Old\r\n## In Older\n##  In  old';
  assert.equal(
    retitleEntry(text, 'Old', 'New $& _x_'),
    '---\n---\r\n## In New $& _x_ ##\r\nIn Old\r\n## In Older\n##  In  New $& _x_',
  );
  assert.equal(retitleEntry(text, 'Gone', 'New'), undefined);
  assert.equal(
    retitleEntry(`## In Old${' '.repeat(20_000)}news`, 'Old', 'New'),
    undefined,
    'a long line takes no time',
  );
});

test('the section of a book whose title ends in "#" is found again', () => {
  const first = setSectionText('---\nid: ann\n---\n', 'In Suite in C#', 'Sings.');
  const again = setSectionText(first, 'In Suite in C#', 'Hums.');
  assert.equal(again, '---\nid: ann\n---\n\n## In Suite in C# #\n\nHums.\n');
  assert.equal(serializeEntry(parseEntry(again)), again);
  for (const closed of [again, again.replace('# #', '# ##')]) {
    const renamed = retitleEntry(closed, 'Suite in C#', 'F#')!;
    assert.deepEqual(headings(renamed), ['In F#']);
    assert.deepEqual(headings(retitleEntry(renamed, 'F#', 'Tides')!), ['In Tides']);
  }
  assert.deepEqual(headings(retitleEntry('## In Tides', 'Tides', 'F#')!), ['In F#']);
});

test('sections sort as the format wants them, and later books stay hidden', () => {
  const sections = ['Notes', 'Mine', 'In Three', 'In Gone', 'In one', 'Secrets', 'Quirks', 'Background'].map(
    (heading) => ({ heading }),
  );
  const names = (list: { heading: string }[]) => list.map(({ heading }) => heading).join(', ');
  assert.equal(
    names(sortSections(sections, books)),
    'Background, Quirks, Secrets, In one, In Three, In Gone, Mine, Notes',
  );
  assert.equal(names(visibleSections(sections, books, 'Two')), 'Notes, Mine, In one, Secrets, Quirks, Background');
  assert.equal(names(visibleSections(sections, books, 'Other')), 'Notes, Mine, Secrets, Quirks, Background');
});
