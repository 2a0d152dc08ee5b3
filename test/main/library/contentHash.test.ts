import assert from 'node:assert/strict';
import { test } from 'node:test';
import { contentHash } from '../../../src/main/library/contentHash.ts';
import { normalizeManifest } from '../../../src/main/library/record/normalizeManifest.ts';
import type { SourcesData } from '../../../src/shared/book/types.ts';

const c1 = { type: 'chapter', id: 'c1', title: 'One', file: 'one.md' };
const c2 = { type: 'chapter', id: 'c2', title: 'Two', file: 'two.md' };
const raw = { id: 'b1', title: 'Tide', created: '2026', body: [c1, c2] };
const texts = { c1: 'The sea.\nThe tide.', c2: 'The bay.' };
const hash = (more: object = {}, changed: Record<string, string> = {}, sources?: object) =>
  contentHash(normalizeManifest({ ...raw, ...more }, '/Tide'), { ...texts, ...changed }, sources as SourcesData);
const cited = { references: { citations: true } };
const source = { id: 'a', type: 'book', title: 'Tides' };

test('a book keeps its fingerprint while nothing printed changes', async () => {
  const unchanged: [Promise<string>, Promise<string>][] = [
    [hash(), hash({ pdf: { trim: 'x' }, cover: 'cover.jpg', modified: '2027', pcnHistory: [{}], pinned: 'x' })],
    [hash(), hash({}, { c1: '\uFEFFThe sea.\r\nThe tide.' })],
    [hash({ series: '' }), hash({ series: '', seriesNumber: '3', language: 'en-US', pictureDescriptions: {} })],
    [hash(), hash({ references: { citations: false, notes: false, format: 'apa' } }, {}, { sources: [source] })],
    [hash(cited, {}, { sources: [source] }), hash(cited, {}, { sources: [{ ...source, modified: 'x', used: 'y' }] })],
  ];
  for (const [at, [a, b]] of unchanged.entries()) assert.equal(await a, await b, `case ${at}`);
  assert.match(await hash(), /^[0-9a-f]{64}$/);
});

test('whatever changes a printed page changes the fingerprint', async () => {
  const part = (more: object = {}) => ({ body: [{ type: 'part', id: 'p', title: 'I', chapters: [c1, c2], ...more }] });
  const all = await Promise.all([
    hash(),
    hash({ id: 'clone' }),
    hash({ subtitle: 'A novel' }),
    hash({}, { c2: 'The bays.' }),
    hash({ body: [{ ...c1, title: 'First' }, c2] }),
    hash({ body: [c2, c1] }),
    hash(part()),
    hash(part({ numbering: 'independent' })),
    hash(cited),
    hash(cited, {}, { sources: [source] }),
    hash(cited, {}, { sources: [{ ...source, title: 'Tides II' }] }),
  ]);
  assert.equal(new Set(all).size, all.length);
});
