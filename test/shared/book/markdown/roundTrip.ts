/**
 * The gate of the chapter format: whatever a paragraph holds comes back when its text is read again.
 *
 * `node test/shared/book/markdown/roundTrip.ts 1000000 7` tries a million random paragraphs from seed 7.
 */
import { isDeepStrictEqual } from 'node:util';
import { composeSuffix, escapeCiteText, unescapeCiteText } from '../../../../src/shared/book/citations.ts';
import { type ChapterNode, chapterToMd, mdToBlocks, runsToMd } from '../../../../src/shared/book/markdown/index.ts';
import type { Run } from '../../../../src/shared/book/types.ts';

/** Numbers in 0 up to 1 that a seed repeats (mulberry32). */
export function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** What Markdown could take for syntax, and the white space that could get lost. */
const SIGNS = [
  ...'*_~`[]()<>{}!#+-=.:;|^@&\\"\'’“”「」…',
  ...[
    '**',
    '~~',
    '--',
    '---',
    '***',
    '[^1]',
    '[^',
    '](',
    ']:',
    '[@key]',
    '@key',
    '-@key',
    '[see ',
    '![',
    '&nbsp;',
    '&amp;',
  ],
  ...[
    '&#42;',
    'amp;',
    '1.',
    '2)',
    '# ',
    '> ',
    '- ',
    '+ ',
    '\\newpage',
    '<b>',
    '<http://a.b>',
    'http://a.b',
    'a@b.c',
    '```',
  ],
  ...[' ', '  ', '    ', '\t', '\n', '\r\n', '\r', '\u00a0', '\u3000', '\u200b', '\ufeff', '\u2028', '\f', '\v'],
  ...['\ufffc', '\u0301', '😀', '\ud83d', 'é', 'ß', '1', '42'],
];

const LINES = ['\n', '\n\n', '\n\n- ', '\n1. ', '\n\n> ', '\n\n## ', '\n\n    ', '\n---\n', '\n\n[^1]: '];

/** A chapter as any other program could write it. */
export const randomMarkdown = (random: () => number): string =>
  Array.from({ length: 30 }, () => {
    const from = random() < 0.3 ? LINES : random() < 0.5 ? SIGNS : ['a', 'word', 'x y'];
    return from[Math.floor(random() * from.length)];
  }).join('');

function randomRuns(random: () => number, depth = 0): Run[] {
  const pick = <T>(items: readonly T[]): T => items[Math.floor(random() * items.length)]!;
  const chance = (share: number) => random() < share;
  const text = () =>
    Array.from({ length: 1 + Math.floor(random() * 4) }, () =>
      chance(0.5) ? pick(['a', 'b', 'word', 'x y']) : pick(SIGNS),
    ).join('');
  const words = () => escapeCiteText(text()).trim();
  const item = () => ({
    key: pick(['key', 'a.b', 'x_1:2', 'Ünal1999']),
    prefix: chance(0.7) ? '' : words(),
    suffix: chance(0.5)
      ? ''
      : composeSuffix({ volume: pick(['', '2', 'a;b]']), locator: pick(['', '4', '4–5', 'end [2]']), rest: text() }),
    suppressAuthor: chance(0.2),
  });
  const run = (): Run => {
    const marks = { b: chance(0.4), i: chance(0.4), s: chance(0.15) };
    const kind = random();
    if (kind < 0.08) return { br: true };
    if (kind < 0.16 && depth === 0) {
      const paragraphs = Array.from({ length: pick([1, 1, 2]) }, () => runsToMd(randomRuns(random, 1)));
      return { note: { text: paragraphs.join('\n\n').trim() }, ...marks };
    }
    if (kind < 0.24) return { cite: { items: Array.from({ length: pick([1, 1, 2]) }, item) }, ...marks };
    return { text: chance(0.15) ? pick([' ', 'a', '']) : text(), ...marks };
  };
  return Array.from({ length: 1 + Math.floor(random() * 8) }, run);
}

/**
 * What has to come back of a paragraph: every character with its marks, the breaks, notes and citations. White space
 * has no marks, and blanks do not count at the ends of a line, nor any white space before a break that ends it all. Two
 * and more that indent a line of verse come back as blanks that nothing takes away.
 */
function essence(runs: readonly Run[], endsInBreak: boolean): unknown[] {
  const lines: unknown[][] = [[]];
  for (const run of runs) {
    const line = lines.at(-1)!;
    if (run.br) lines.push([]);
    else if (run.note) line.push({ note: run.note.text });
    else if (run.cite)
      line.push({ cite: run.cite.items.map((item) => ({ ...item, prefix: unescapeCiteText(item.prefix) })) });
    else {
      const marks = `${run.b ? 'b' : ''}${run.i ? 'i' : ''}${run.s ? 's' : ''}`;
      for (const sign of (run.text ?? '').replace(/\r\n?|\n/g, ' ')) line.push(sign.trim() ? sign + marks : sign);
    }
  }
  const isBlank = (sign: unknown) => sign === ' ' || sign === '\t';
  const isSpace = (sign: unknown) => typeof sign === 'string' && !sign.trim();
  const trimmed = lines.map((line, at) => {
    const start = line.findIndex((sign) => !isBlank(sign));
    const text = line.slice(start, line.findLastIndex((sign) => !isBlank(sign)) + 1);
    const isVerse = at > 0 || lines.slice(1).some((other) => !other.every(isSpace));
    const isIndented = isVerse && start > 1 && !isSpace(text[0]) && line.slice(0, start).every((sign) => sign === ' ');
    return isIndented ? [...Array.from({ length: start }, () => '\u00a0'), ...text] : text;
  });
  while (trimmed.length && trimmed.at(-1)!.every(isSpace)) trimmed.pop();
  if (endsInBreak) while (isSpace(trimmed.at(-1)?.at(-1))) trimmed.at(-1)!.pop();
  return trimmed;
}

type Place = 'p' | 'h' | 'quote' | 'list';

const inPlace: Record<Place, (runs: readonly Run[]) => ChapterNode> = {
  p: (runs) => ({ type: 'p', runs }),
  h: (runs) => ({ type: 'h', level: 2, runs }),
  quote: (runs) => ({ type: 'quote', blocks: [{ type: 'p', runs }] }),
  list: (runs) => ({
    type: 'list',
    ordered: true,
    start: 9,
    items: [[{ type: 'p', runs: [{ text: 'first' }] }], [{ type: 'p', runs }]],
  }),
};

/** Answers what is wrong with a paragraph's way through the text, if anything. */
function roundTripFault(runs: readonly Run[], place: Place): string | undefined {
  const source = place === 'h' ? runs.map((run) => (run.br ? { text: ' ' } : run)) : runs;
  const endsInBreak =
    source.findLastIndex(({ br }) => br) > source.findLastIndex((run) => run.note || run.cite || run.text?.trim());
  const wanted = essence(source, endsInBreak);
  const md = chapterToMd([inPlace.p([{ text: 'before' }]), inPlace[place](runs), inPlace.p([{ text: 'after' }])]);
  const blocks = mdToBlocks(md, { refs: true }).filter(
    ({ runs: [first] }) => !/^(before|first|after)$/.test(first?.text ?? ''),
  );
  const found = blocks.length > 1 ? blocks : essence(blocks[0]?.runs ?? [], endsInBreak);
  if (isDeepStrictEqual(found, wanted)) return undefined;
  return `${JSON.stringify({ place, runs, md }, null, 1)}\ngives ${JSON.stringify(found)}\nnot   ${JSON.stringify(wanted)}`;
}

/** The same fault with as few runs and characters as still show it. */
function smallest(runs: readonly Run[], place: Place): readonly Run[] {
  for (let at = 0; at < runs.length; at++) {
    const run = runs[at]!;
    const shorter: Run[][] = [[]];
    if (run.text)
      for (let cut = 0; cut < run.text.length; cut++)
        shorter.push([{ ...run, text: run.text.slice(0, cut) + run.text.slice(cut + 1) }]);
    for (const mark of ['b', 'i', 's'] as const) if (run[mark]) shorter.push([{ ...run, [mark]: false }]);
    for (const replacement of shorter) {
      const less = runs.toSpliced(at, 1, ...replacement);
      if (roundTripFault(less, place)) return smallest(less, place);
    }
  }
  return runs;
}

/** Tries random paragraphs until one does not come back; answers that one, made as small as it goes. */
export function findRoundTripFault(count: number, seed: number): string | undefined {
  const random = randomFrom(seed);
  const places = Object.keys(inPlace) as Place[];
  for (let at = 0; at < count; at++) {
    const runs = randomRuns(random);
    const place = places[at % places.length]!;
    if (roundTripFault(runs, place)) return roundTripFault(smallest(runs, place), place);
  }
  return undefined;
}

if (import.meta.main) {
  const [count = 200_000, seed = Date.now() % 1e6] = process.argv.slice(2).map(Number);
  console.time(`${count} paragraphs from seed ${seed}`);
  const fault = findRoundTripFault(count, seed);
  console.timeEnd(`${count} paragraphs from seed ${seed}`);
  console.log(fault ?? 'all came back');
  process.exitCode = fault ? 1 : 0;
}
