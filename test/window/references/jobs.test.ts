import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseCitation } from '../../../src/shared/book/citations.ts';
import { chapterRefs } from '../../../src/shared/book/markdown/index.ts';
import type { Source } from '../../../src/shared/book/types.ts';
import { htmlText } from '../../../src/shared/references/html.ts';
import { jobs } from '../../../src/window/references/jobs.ts';
import { styleOf } from '../../shared/references/styles.ts';

const source = (id: string, title: string): Source => ({
  ...{ id, type: 'book', title, author: [{ family: 'Smith', given: 'Anna' }] },
  issued: { 'date-parts': [[1999]] },
});

test('the entries under a citation are those of the formatting that made it, whatever was shown since', () => {
  const work = jobs();
  const sources = [source('sea', 'The Sea'), source('salt', 'Salt')];
  const cited = parseCitation('@sea')!;
  const refs = chapterRefs('B [@sea].');
  const chapter = { before: [chapterRefs('A [@salt].')], refs, after: [] };
  const entries = (format: string) => work.entries(format, JSON.stringify(chapter), ['sea']).map(htmlText);

  for (const format of ['ieee', 'apa'] as const) {
    work.make(format, styleOf(format));
    work.sources(sources);
    work.chapter(format, JSON.stringify(chapter));
    const first = entries(format);
    const preview = work.one(format, cited, [source('sea', 'The Sea, revised')]);
    assert.match(htmlText(preview.entries[0]!), /revised/);
    assert.deepEqual(entries(format), first);
    assert.match(first[0]!, format === 'ieee' ? /^\[2\]A\. Smith, The Sea\b/ : /^Smith, A\. \(1999b\)/);
  }
});
