import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  authorLine,
  type CopyrightDetails,
  type CopyrightOptions,
  contributorCredits,
  copyrightBlocks,
  copyrightHolder,
  DEFAULT_FICTION_STATEMENT,
  hasCopyrightInfo,
  isbnLine,
  lccnWarning,
} from '../../../src/shared/book/copyright.ts';

const year = new Date().getFullYear();
const person = (role: string, name: string, custom = '') => ({ role, name, custom });

/** The page as text: italic lines in underscores, bold ones in asterisks, paragraphs after a pilcrow. */
const page = (m: CopyrightDetails, options?: CopyrightOptions): string[] =>
  copyrightBlocks(m, options).map((block) => {
    if (block.blank) return '';
    const mark = block.italic ? '_' : block.bold ? '*' : '';
    return `${block.para ? '¶' : ''}${mark}${block.text}${mark}`;
  });

test('a page with everything on it, top to bottom', () => {
  const m: CopyrightDetails = {
    title: 'Tide',
    subtitle: ' A Log ',
    author: 'Ada',
    publisher: 'Low Press',
    copyrightYear: 2024,
    contributors: [
      person('coauthor', 'Ben'),
      person('editor', 'Cy'),
      person('coauthor', 'Di'),
      person('editor', 'Ed '),
    ],
    edition: '2',
    isbns: [
      { type: 'epub', custom: '', value: ' 978-1 ' },
      { type: '', custom: '', value: '978-2' },
      { type: 'pdf', custom: '', value: ' ' },
    ],
    lccn: '2026912345',
    fictionStatement: { enabled: true, text: '' },
    copyrightMisc: '\r\nPaper from reeds.\r\n\r\n\r\n  Set in Tide.  ',
  };
  assert.deepEqual(page(m, { pcn: '26J06A', draft: true }), [
    '*DRAFT*',
    '',
    '_Tide_',
    '_A Log_',
    'Copyright © 2024 Ada, Ben and Di',
    'All rights reserved.',
    '',
    `¶${DEFAULT_FICTION_STATEMENT}`,
    '',
    'Edited by Cy and Ed',
    'Published by Low Press',
    'Edition: 2',
    'ISBN 978-1 (epub)',
    'ISBN: 978-2',
    'Library of Congress Control Number: 2026912345',
    '',
    '¶Paper from reeds.',
    '',
    '¶Set in Tide.',
    '',
    'Publisher Control Number: 26J06A',
    '',
    '_Created and Typeset with Marrowleaf_',
  ]);
});

test('what is switched off or blank leaves no line and no double gap', () => {
  assert.deepEqual(page({ title: 'Tide', author: 'Ada' }), [
    '_Tide_',
    `Copyright © ${year} Ada`,
    'All rights reserved.',
    '',
    '_Created and Typeset with Marrowleaf_',
  ]);
  const off: CopyrightDetails = {
    title: 'Tide',
    subtitle: 'A Log',
    copyrightShowTitle: false,
    copyrightShowLine: false,
    rightsStatement: { enabled: false, text: 'x' },
    marrowleafStatement: false,
    edition: 'Third printing',
    isbns: [{ type: 'ebook', custom: '', value: '978' }],
  };
  assert.deepEqual(page(off, { isbns: false }), ['Third printing']);
  assert.deepEqual(page(off, { isbns: false, draft: true }), ['*DRAFT*', '', 'Third printing']);
  assert.ok(hasCopyrightInfo(off));
  assert.ok(!hasCopyrightInfo({ title: 'Tide', author: ' ', marrowleafStatement: false }));
});

test('the copyright line names the holder that was chosen, or else the authors', () => {
  const m: CopyrightDetails = {
    author: ' Ada ',
    contributors: [person('coauthor', 'Ben')],
    copyrightHolderCustom: 'Heirs',
  };
  const cases: [holder: string | undefined, name: string][] = [
    [undefined, 'Ada and Ben'],
    ['authorOnly', 'Ada'],
    ['publisher', 'Ada and Ben'],
    ['custom', 'Heirs'],
    ['constructor', 'Ada and Ben'],
  ];
  for (const [holder, name] of cases) assert.equal(copyrightHolder({ ...m, copyrightHolder: holder }), name);
  assert.equal(authorLine({}), '');
});

test('contributors are credited once for each role', () => {
  const contributors = [
    person('custom', 'Ada', 'Map artist'),
    person('translator', 'Ben'),
    person('custom', 'Cy', 'Map artist '),
    person('custom', 'Di'),
    person('cartographer', 'Ed', 'Map artist'),
    person('translator', ' '),
  ];
  assert.deepEqual(contributorCredits({ contributors }), [
    'Map artist: Ada, Cy and Ed',
    'Translated by Ben',
    'Contributor: Di',
  ]);
});

test('an ISBN shows its type', () => {
  const line = (type: string, custom = '') => isbnLine({ type, custom, value: '978' });
  assert.deepEqual(
    [line(''), line('trade-paperback'), line('custom', ' Braille '), line('custom'), line('vellum'), isbnLine(null)],
    ['ISBN: 978', 'ISBN 978 (trade paperback)', 'ISBN 978 (Braille)', 'ISBN: 978', 'ISBN 978 (vellum)', ''],
  );
});

test('a control number of the library that looks wrong gets a warning', () => {
  const cases: [string, RegExp][] = [
    ['', /^$/],
    ['ab-12-345678', /^$/],
    ['2026912345', /^$/],
    [`${year + 2}123456`, /starts with the year/],
    ['1999123456', /not 1999\.$/],
    ['123456789', /^This LCCN has 9 digits\./],
    ['1', /^This LCCN has 1 digit\./],
    ['20x6912345', /only digits/],
    ['abcd12345678', /only digits/],
  ];
  for (const [text, warning] of cases) assert.match(lccnWarning(text), warning, text);
});
