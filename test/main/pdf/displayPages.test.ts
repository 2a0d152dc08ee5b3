import assert from 'node:assert/strict';
import { test } from 'node:test';
import { hyphenatorFor } from '../../../src/main/pdf/text/index.ts';
import { layout as layoutOf, manifest } from './proof.ts';

/** The texts of a title page, each with where it ends. */
function titleTexts(titleOpts: object, title = 'The Salt Road') {
  const L = layoutOf({ pdf: { titleOpts }, hyphenator: hyphenatorFor('en-US') });
  L.titlePage(manifest({ title, author: 'Ann Example' }), false);
  const texts = L.page.ops.filter((op) => op.t === 'text');
  return texts.map(({ font, size, text, x, y, cs }) => ({ text, x, y, end: x + L.M.width(font, size, text, cs) }));
}

test('the words of a spaced title stand further apart than its letters', () => {
  const [the, salt] = titleTexts({ titleCase: 'smallcaps', titleTracking: 3 });
  assert.deepEqual([the?.text, salt?.text, the?.y], ['THE', 'SALT', salt?.y]);
  assert.ok(salt!.x - the!.end > 2 * 5);
});

test('no word of a title stands alone below a long line', () => {
  const lines = Map.groupBy(titleTexts({}, 'The Ledger of Low Water'), ({ y }) => y);
  const title = [...lines.values()].map((words) => words.map(({ text }) => text).join(' '));
  assert.deepEqual(title.slice(0, 2), ['The Ledger', 'of Low Water']);
});

test('long names on the title page stay on the page', () => {
  const authorText = 'Gabriella Example-Marquez, Ursula Quentin Example and Theodor Someone-Else';
  for (const layout of ['classic', 'centered']) {
    const long = { authorText, seriesLine: authorText, publisherText: authorText };
    const texts = titleTexts({ layout, ...long }, 'Antidisestablishmentarianism');
    assert.ok(texts.every(({ x, end }) => x >= 0 && end <= 298.81));
    assert.equal(
      texts[0]!.text,
      'Antidisestablishmentarianism',
      'a word too wide for its line makes the title smaller',
    );
  }
});

test('the names of an anthology stay clear of the banner and the publisher', () => {
  const names = Array.from({ length: 14 }, (_, at) => ({ role: 'coauthor', name: `Gabriella Number-${at} Example` }));
  for (const layout of ['classic', 'centered', 'top']) {
    const L = layoutOf({ pdf: { titleOpts: { layout } } });
    L.banner = { text: 'Built with care', url: '' };
    L.titlePage(
      manifest({ title: 'Tales of the Harbour', author: 'Ann', contributors: names, publisher: 'Quay' }),
      false,
    );
    const lines = L.page.ops.flatMap((op) => (op.t === 'text' && op.text !== 'Quay' ? op.y : []));
    const banner = L.page.ops.find((op) => op.t === 'banner')!;
    assert.ok(Math.max(...lines) < banner.y - banner.logo, layout);
  }
});

test('titles of any length stay on their page', () => {
  const title = 'The Life and Strange Surprizing Adventures of a Mariner, Who Lived Eight and Twenty Years All Alone';
  const L = layoutOf({ pdf: { titleOpts: { titleScale: 4 }, halfTitleOpts: { titleScale: 4 } } });
  const book = manifest({ title, subtitle: title, author: 'Ann Example' });
  L.halfTitle(book);
  L.titlePage(book, false);
  L.opener({ label: 'Chapter 1', title: title.repeat(3) });
  for (const { ops } of L.pages.filter(({ role }) => role !== 'blank')) {
    const lowest = Math.max(...ops.map(({ y }) => y));
    assert.ok(lowest < L.baseline(L.lpp - 2) && lowest > L.baseline(L.lpp / 2));
  }
  assert.ok(L.remaining() >= 2, 'the text begins under its title');
});
