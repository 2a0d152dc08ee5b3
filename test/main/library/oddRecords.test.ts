import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { RunFile } from '../../../src/main/characters/run/runFile.ts';
import { cleanNotes } from '../../../src/main/library/sideFiles/notes.ts';
import { choicesFrom } from '../../../src/main/settings/computerChoices.ts';
import { cleanEditorRun } from '../../../src/shared/ai/editorRun.ts';
import { cleanAiCheck } from '../../../src/shared/book/aiChecks.ts';
import { cleanSources } from '../../../src/shared/book/references/index.ts';
import { cleanSpelling } from '../../../src/shared/book/spelling/index.ts';
import { isRecord } from '../../../src/shared/book/values.ts';
import { normalizeSeries } from '../../../src/shared/characters/set.ts';
import { cleanIndex } from '../../../src/shared/pdf/indexData.ts';

// Other programs write these records, too. Whatever stands in a field, what is read of it has the types that the program
// counts on: a screen that draws an object in place of a text is gone, at each opening of the book.

const ODD: unknown[] = [null, 7, true, 'odd', [], [null], {}, { a: { b: 1 } }];

/** The record with an odd value in place of each of its parts in turn, however deep. */
function* spoilt(value: unknown): Generator<unknown> {
  yield* ODD;
  if (typeof value !== 'object' || value === null) return;
  for (const [key, part] of Object.entries(value))
    for (const odd of spoilt(part))
      yield Array.isArray(value) ? value.with(Number(key), odd) : { ...value, [key]: odd };
}

/** Where a value is of another type than in the record it comes from. Members that the record lacks are nobody's. */
function* strayTypes(read: unknown, valid: unknown, may: readonly string[], at = ''): Generator<string> {
  const name = at.split('.').at(-1)!;
  if ((read === undefined || read === null) && may.includes(name)) return;
  if (Array.isArray(valid) && Array.isArray(read))
    for (const item of read) yield* strayTypes(item, valid[0], may, `${at}.0`);
  else if (isRecord(valid) && isRecord(read))
    for (const key of Object.keys(valid)) yield* strayTypes(read[key], valid[key], may, `${at}.${key}`);
  else if (typeof read !== typeof valid || Array.isArray(read) !== Array.isArray(valid) || read === null)
    yield `${at} is ${JSON.stringify(read)}`;
}

interface Case {
  valid: unknown;
  read: (stored: unknown) => unknown;
  /** What may be missing, or none. */
  may?: string[];
}

const anchor = { quote: 'the weir', prefix: 'at ', suffix: ' froze' };
const finding = { id: 'i0', category: 'characters', quote: 'She', problem: 'Who?', suggestion: 'Oda', severity: 'low' };
const folder = await mkdtemp(join(tmpdir(), 'odd-'));
const runs = new RunFile(folder, { kind: 'book', id: 'b1' });
const cases: Record<string, Case> = {
  'an AI review': {
    valid: {
      ...{
        status: 'done',
        providerName: 'A',
        provider: 'a',
        model: 'm',
        scope: 'chapter',
        checks: ['pacing'],
        from: 0,
      },
      ...{ review: 'Good.', truncated: false, date: '2026-07-04' },
      issues: [{ ...finding, character: 'oda', entrySection: 'Background', entryText: 'Reads.', dismissed: true }],
    },
    read: cleanEditorRun,
    may: ['character', 'entrySection', 'entryText', 'dismissed'],
  },
  'a check for AI text': {
    valid: {
      ...{ detector: 'pangram', detectorName: 'Pangram', source: 'report', metric: 'share', scope: 'chapter' },
      ...{ aiPercent: 3, assistedPercent: 2, humanPercent: 95, words: 100, highlighted: 1, date: '2026-07-04' },
      ...{ version: '4', reportDate: 'today', reportId: 'r1' },
      passages: [{ ...anchor, label: 'AI', score: 0.9, confidence: 'high', humanized: true, detector: 'pangram' }],
    },
    read: cleanAiCheck,
    may: [
      ...['source', 'aiPercent', 'assistedPercent', 'humanPercent', 'version', 'reportDate', 'reportId', 'passages'],
      ...['score', 'confidence', 'humanized', 'detector'],
    ],
  },
  comments: {
    valid: [
      {
        id: 'n1',
        ...anchor,
        text: 'Look.',
        color: 'blue',
        created: 'a',
        updated: 'b',
        resolved: true,
        resolvedAt: 'c',
      },
    ],
    read: cleanNotes,
  },
  sources: {
    valid: {
      version: 1,
      sources: [
        {
          ...{ id: 's1', type: 'book' },
          author: [{ family: 'Witthöft', given: 'Harald' }],
          issued: { 'date-parts': [[1976, 5]] },
        },
      ],
    },
    read: cleanSources,
    may: ['author', 'family', 'given', 'issued', 'date-parts'],
  },
  'spelling choices': {
    valid: {
      v: 1,
      dictionary: ['Hollin'],
      ignoredWords: ['weir'],
      ignored: [{ ...anchor, chapterId: 'c1', word: 'weir' }],
    },
    read: cleanSpelling,
    may: ['chapterId', 'word', 'quote', 'prefix', 'suffix'],
  },
  'an index': {
    valid: {
      ...{ version: 1, generated: 'today', provider: 'a', model: 'm', categories: { people: true }, crossRefs: true },
      entries: 1,
      preview: [{ heading: 'Weir', text: '3', subs: ['old'] }],
      terms: [{ heading: 'Weir', sub: '', category: 'places', find: ['weir'], aliases: ['dam'], seeAlso: ['Mill'] }],
    },
    read: cleanIndex,
    may: ['people'],
  },
  'a series': {
    valid: {
      ...{ app: 'Marrowleaf', formatVersion: 1, id: 's1', name: 'Tides', created: 'a', modified: 'b' },
      ...{ books: [{ id: 'b1', title: 'Ebb' }], formerTitles: ['Flood'], ignoredNames: ['May'] },
      ...{ profiles: { mbti: true }, portraitStyle: { preset: 'painting', custom: '' } },
      sharedDictionary: true,
    },
    read: (stored) => normalizeSeries(stored),
    may: ['mbti'],
  },
  "this computer's settings": {
    valid: choicesFrom({ window: { x: 1, y: 1 } }),
    read: choicesFrom,
    may: ['x', 'y'],
  },
  'what a cast was built from': {
    valid: {
      ...{ version: 1, provider: 'a', model: 'm', books: ['b1'] },
      chapters: {
        c1: {
          ...{ hash: 'h', book: 'b1', pov: 'Oda', unclear: ['Who?'] },
          people: [{ name: 'Oda', aliases: ['O'], unnamed: false, facts: [{ field: 'Events', text: 'Left.' }] }],
        },
      },
      entries: { oda: { hash: 'h', name: 'Oda', text: 'Text', errors: ['e'] } },
    },
    async read(stored) {
      await writeFile(runs.path, JSON.stringify(stored));
      const run = await runs.load();
      return (
        run && {
          version: 1,
          ...run,
          chapters: Object.fromEntries(run.chapters),
          entries: Object.fromEntries(run.entries),
        }
      );
    },
    may: ['c1', 'oda', 'errors'],
  },
};
test.after(() => rm(folder, { recursive: true, force: true }));

for (const [name, { valid, read, may = [] }] of Object.entries(cases))
  test(`${name}: whatever stands in a field, what is read has the types that the program counts on`, async () => {
    assert.deepEqual([...strayTypes(await read(valid), valid, may)], []);
    for (const stored of spoilt(valid)) {
      const cleaned = await read(stored);
      if (cleaned === undefined || cleaned === null) continue; // passed over
      assert.deepEqual([...strayTypes(cleaned, valid, may)], [], JSON.stringify(stored));
    }
  });
