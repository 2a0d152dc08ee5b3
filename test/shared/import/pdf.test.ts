import assert from 'node:assert/strict';
import { test } from 'node:test';
import { runsToMd } from '../../../src/shared/book/markdown/index.ts';
import { fontLook } from '../../../src/shared/import/pdf/fontLook.ts';
import { pdfStats, pdfToParas } from '../../../src/shared/import/pdf/index.ts';
import type { PdfPage, PdfTextPages } from '../../../src/shared/import/types.ts';

type Item = PdfPage['items'][number];
interface Look {
  /** The distance from the line above. */
  gap?: number;
  /** Points to the right of the text's left edge. */
  indent?: number;
  h?: number;
  f?: string;
}
type Line = string | [text: string, look: Look] | Item[];

const font = (name: string) => ({ name, bold: false, italic: false, black: false });
const fonts: PdfTextPages['fonts'] = { r: font('Garamond'), i: font('Garamond-Italic'), b: font('Garamond-Bold') };
const [LEFT, WIDTH, TOP] = [50, 300, 600];

/** A sign is half as wide as its type is high, so 60 fill a line in the size of 10. */
const item = (s: string, { indent = 0, h = 10, f = 'r' }: Look = {}, y = 0): Item => ({
  ...{ s, x: LEFT + indent, y, w: (s.length * h) / 2, h, f },
});
const page = (lines: Line[], images = 0): PdfPage => {
  let y = TOP;
  const items = lines.flatMap((line) => {
    const [text, look = {}] = typeof line === 'string' ? [line] : (line as [string, Look]);
    if (typeof line !== 'string' && typeof line[0] === 'object') {
      y -= 14;
      return (line as Item[]).map((piece) => ({ ...piece, y: y + piece.y }));
    }
    y -= look.gap ?? 14;
    return item(text, look, y);
  });
  return { w: 400, h: 650, items, images };
};
const centered = (text: string, look: Look = {}): Line => [
  text,
  { ...look, indent: (WIDTH - (text.length * (look.h ?? 10)) / 2) / 2 },
];
/** Lines that fill the page's width, as in the middle of a paragraph. */
const prose = (count: number): Line[] =>
  Array(count).fill('and so the long day went on beside the water, until the even');
const filled = (...lines: Line[]) => page([...lines, ...prose(30)]);

/** Each paragraph as Markdown, with its level before it; prose is left out. */
function read(pages: PdfPage[]): string[] {
  return pdfToParas({ pages, fonts })
    .paras.map(({ level, scene, tocEntry, center, prefix = '', runs }) => {
      const kind = level !== null ? `${level}: ` : scene ? '***' : tocEntry ? 'toc: ' : center ? '|' : prefix;
      return kind + runsToMd(runs);
    })
    .map((text) => text.replace(/(?:and so the long day [^.]*?the even ?)+/, '…').trimEnd());
}

test('what lies on a line becomes its text', () => {
  const cases: [what: string, items: Item[], text: string][] = [
    [
      'pieces with and without a space',
      [item('The s'), item('ea', { indent: 25 }), item('rose', { indent: 37 })],
      'The sea rose',
    ],
    [
      'a space that is a piece',
      [item('sea'), { ...item(' ', { indent: 15 }), w: 1 }, item('rose', { indent: 16 })],
      'sea rose',
    ],
    ['looks', [item('the '), item('Heron', { indent: 20, f: 'i' })], 'the *Heron*'],
    ['a drop cap', [{ ...item('T', { h: 30 }), y: -14 }, item('he sea', { indent: 16 })], 'The sea'],
    [
      'letters that stand apart',
      [...'SEABIRD'].map((letter, at) => item(letter, { indent: at * 9 + (at > 2 ? 6 : 0) })),
      'SEA BIRD',
    ],
    [
      'letters apart in one piece',
      [item('C H A P T E R'), item(' ', { indent: 65 }), item('1 0', { indent: 70 })],
      'CHAPTER 10',
    ],
    [
      'a word beside some letters',
      [item('I'), item('a', { indent: 9 }), item('b', { indent: 18 }), item('remember', { indent: 27 })],
      'I a b remember',
    ],
    [
      'a raised number',
      [item('sea'), { ...item('12', { indent: 15, h: 6 }), y: 4 }, item(' rose', { indent: 21 })],
      'sea¹² rose',
    ],
  ];
  for (const [what, items, text] of cases) {
    const [first = ''] = read([filled(items, ['Next.', { gap: 40 }])]);
    assert.equal(first, text, what);
  }
});

test('Hebrew and Arabic are read from the right, and names and numbers in them from the left', () => {
  const cases: [pieces: string[], text: string][] = [
    [['אתמול.', 'Mary', 'Jones', 'הוא קרא את'], 'הוא קרא את Mary Jones אתמול.'],
    [['אתמול.', '(', '1984', ')', 'הוא בא'], 'הוא בא (1984) אתמול.'],
    [['She said', 'עולם', '12', 'שלום', 'and left.'], 'She said שלום 12 עולם and left.'],
  ];
  for (const [pieces, text] of cases) {
    let indent = 0;
    const line = pieces.map((piece) => {
      const isInBrackets = piece === ')' || pieces[pieces.indexOf(piece) - 1] === '(';
      const placed = item(piece, { indent: indent - (isInBrackets ? 5 : 0) });
      indent = placed.x - LEFT + placed.w + 5;
      return placed;
    });
    assert.deepEqual(read([page([line])]), [text]);
  }
});

test('lines are put together to paragraphs', () => {
  const cases: [what: string, pages: PdfPage[], paras: string[]][] = [
    [
      'first-line indents',
      [page([['“Yes.”', { indent: 15 }], 'he said, and', ...prose(20), ['Then it was', { indent: 15 }], 'over.'])],
      ['“Yes.” he said, and …', 'Then it was over.'],
    ],
    ['no indents', [page(['“Yes.”', 'Then he', ...prose(20)])], ['“Yes.”', 'Then he', '…']],
    [
      'a line that is short for the next word',
      [page(['a'.repeat(52), 'extraordinarily', ...prose(20)])],
      [`${'a'.repeat(52)} extraordinarily`, '…'],
    ],
    [
      'words with a hyphen',
      [
        page([
          `${'a'.repeat(56)} har-`,
          `bour, a well-made ship ${'a'.repeat(30)} well-`,
          `made ${'a'.repeat(49)} Mid-`,
          'West',
        ]),
      ],
      [`${'a'.repeat(56)} harbour, a well-made ship ${'a'.repeat(30)} well-made ${'a'.repeat(49)} Mid-West`],
    ],
    [
      'hyphens of a book that breaks no words',
      [page('fish hen sand rock wave'.split(' ').flatMap((word) => [`${'a'.repeat(50)} ${word}-`, 'like it']))],
      [
        'fish hen sand rock wave'
          .split(' ')
          .map((word) => `${'a'.repeat(50)} ${word}-like it`)
          .join(' '),
      ],
    ],
    ['a dash', [page([`${'a'.repeat(59)}—`, 'then silence'])], [`${'a'.repeat(59)}—then silence`]],
    ['a sentence that breaks off', [page([`${'a'.repeat(58)}——`, 'It’s late.'])], [`${'a'.repeat(58)}—— It’s late.`]],
    ['who said it', [page([`${'a'.repeat(58)}.”`, '—Ann'])], [`${'a'.repeat(58)}.” —Ann`]],
    ['a page in between', [page(prose(30)), page(['They rested.', ...prose(29)])], ['…They rested.', '…']],
  ];
  for (const [what, pages, paras] of cases) assert.deepEqual(read(pages), paras, what);
});

test('headings, scene breaks, lists, quotations and contents pages are told from text', () => {
  const cases: [what: string, lines: Line[], paras: string[]][] = [
    [
      'headings by their size, the second in two lines',
      [
        ['Part of the Sea', { h: 18 }],
        ['The Long', { h: 14, gap: 40 }],
        ['Storm', { h: 14, gap: 20 }],
      ],
      ['1: Part of the Sea', '2: The Long Storm', '…'],
    ],
    ['a bold heading', ['End.', ['The Storm', { f: 'b', gap: 30 }]], ['End.', '1: **The Storm**', '…']],
    ['a chapter number in large type', [['12', { h: 18 }]], ['1: 12', '…']],
    [
      'bold text that goes on',
      Array(8).fill(['six words that are all bold', { f: 'b' }]),
      [`**${Array(8).fill('six words that are all bold').join(' ')}**`, '…'],
    ],
    ['an ornament', ['End.', centered('* * *')], ['End.', '***', '…']],
    ['some blank lines', ['End.', ['New scene.', { gap: 42 }]], ['End.', '***', 'New scene.', '…']],
    ['a list', ['• salt', '• rope'], ['- salt', '- rope', '…']],
    ['a quotation', ['He wrote:', ['I am well.', { h: 9, indent: 20, gap: 20 }]], ['He wrote:', '> I am well.', '…']],
    [
      'a contents page',
      ['One . . . . 1', 'Two . . . . 9', 'Three . . . . 17'],
      ['toc: One . . . . 1', 'toc: Two . . . . 9', 'toc: Three . . . . 17', '…'],
    ],
    ['one such line', ['One . . . . 1'], ['One . . . . 1', '…']],
  ];
  for (const [what, lines, paras] of cases) assert.deepEqual(read([filled(...lines)]), paras, what);
});

test('running heads and page numbers go, and the title of a chapter stays', () => {
  const pages = Array.from({ length: 12 }, (_, at) =>
    page(
      at === 6
        ? [['The Heron', { h: 18, gap: 100 }], ...prose(20)]
        : [`The Heron ${at + 1}`, ['on', { gap: 30 }], ...prose(30), [`${at + 1}`, { gap: 30 }]],
    ),
  );
  const text = read(pages).join('\n');
  assert.equal(text.match(/Heron/g)?.length, 1);
  assert.match(text, /^1: The Heron$/m);
  assert.doesNotMatch(text, /\d\d/);
});

test('a chapter begins at the top of its page, whatever stands at the foot of the page before', () => {
  const foot = (text: string): Line => [text, { gap: 30, f: 'b' }];
  const chapter = (number: number): Line[] => [
    [`CHAPTER ${number}`, { f: 'b' }],
    ['SCOPE', { f: 'b', gap: 30 }],
    ...prose(30),
  ];
  const last: Line[] = [...prose(32), ['A bold end', { gap: 30, f: 'b' }]];
  const pages = [
    page([...chapter(1), foot('3')]),
    page([...last, foot('4 Chapter 1. Scope')]),
    page([...chapter(2), foot('5')]),
    page([...last, foot('6 Chapter 2. Scope')]),
    page([...chapter(3), foot('7')]),
  ];
  const headings = read(pages).filter((text) => /^\d: /.test(text));
  const [end, scope] = ['1: **A bold end**', '1: **SCOPE**'];
  const opening = (number: number) => [`1: **CHAPTER ${number}**`, scope];
  assert.deepEqual(headings, [...opening(1), end, ...opening(2), end, ...opening(3)]);
});

test('titles in the type of the text are no running heads, even when they come again', () => {
  const chapter = (title: string) => [
    page([title, ['on', { gap: 30 }], ...prose(30)]),
    ...Array(5).fill(page(prose(32))),
  ];
  const titles = ['ANNA', 'MILD', 'ANNA', 'Chapter 4', 'Chapter 5', 'ANNA'];
  const text = read(titles.flatMap(chapter)).join(' ');
  assert.deepEqual(text.match(/ANNA|Anna|MILD|Chapter \d/g), titles);
});

test('a number alone over a chapter is told from the numbers of the pages', () => {
  const lengths = [3, 1, 4, 2, 3];
  const book = (numbers: string[], place: string) => {
    const pages = numbers.flatMap((number, chapter) =>
      Array.from({ length: lengths[chapter]! }, (_, at): Line[] =>
        at ? prose(30) : [centered(number, { gap: 30 }), ['on', { gap: 30 }], ...prose(25)],
      ),
    );
    return pages.map((lines, at) => {
      const number: Line[] = [[`${at + 1}`, { gap: 30 }]];
      return page([...(place === 'head' ? number : []), ...lines, ...(place === 'foot' ? number : [])]);
    });
  };
  for (const numbers of [
    ['1', '2', '3', '4', '5'],
    ['I', 'II', 'III', 'IV', 'V'],
  ])
    for (const place of ['none', 'foot', 'head']) {
      const found = read(book(numbers, place)).filter((text) => /^\W*[\dIVX]+$/.test(text));
      assert.deepEqual(
        found.map((text) => text.replace('|', '')),
        numbers,
        place,
      );
    }
});

test('a footnote stands behind the paragraph that goes on over it', () => {
  const raised = { ...item('1', { indent: 285, h: 6 }), y: 4 };
  const pages = [
    page([...prose(30), [item(`She bought salt ${'x'.repeat(41)}`), raised], ['1 From the sea.', { h: 8, gap: 20 }]]),
    page(['and went home.', ['Then it rained.', { indent: 15 }], ...prose(30)]),
  ];
  const [text, note, next] = read(pages);
  assert.match(text!, /^…? ?She bought salt x+¹ and went home\.$/);
  assert.deepEqual([note, next], ['1 From the sea.', 'Then it rained.']);
});

test('an opening in small capitals is read as ordinary text', () => {
  const opening = (text: string) =>
    read([filled(['One', { h: 18 }], text, ['He sailed to London, and saw Ann and the Thames.', { gap: 20 }])])[1];
  assert.equal(opening('“WHEN ANN CAME TO LONDON, I was'), '“When Ann came to London, I was');
  assert.equal(opening('A MAN came'), 'A man came');
  assert.equal(opening('IT WAS LATE. SHE TOLD Ben'), 'It was late. She told Ben');
  assert.equal(opening('HMS Beagle sailed'), 'HMS Beagle sailed');
  assert.equal(opening('I Am here'), 'I Am here');
});

test('the name of a font says whether it is italic or bold', () => {
  const names: Record<string, string> = {
    'ABCDEF+Garamond-Italic': 'i',
    GaramondIt: 'i',
    'Times,BoldItalic': 'ib',
    'Minion-It': 'i',
    'Futura-Heavy': 'b',
    GaramondDemi: 'b',
    Outfit: '',
    Merit: '',
    'Digital-Regular': '',
    Academica: '',
  };
  for (const [name, look] of Object.entries(names)) {
    const { i, b } = fontLook(font(name));
    assert.equal(`${i ? 'i' : ''}${b ? 'b' : ''}`, look, name);
  }
});

test('the pages are counted by what is on them', () => {
  const pages = [page(['a few']), page(['a few'], 1), page(prose(1), 2), page([]), page(prose(1))];
  assert.deepEqual(pdfStats({ pages, fonts }), { pages: 5, textPages: 2, scannedPages: 1, images: 2, imagePages: 1 });
  assert.deepEqual(pdfToParas({ pages, fonts }).stats, {
    pages: 5,
    textPages: 2,
    emptyPages: 3,
    imagePages: 2,
    images: 3,
  });
  assert.deepEqual(pdfToParas({ pages: [], fonts: {} }).paras, []);
});
