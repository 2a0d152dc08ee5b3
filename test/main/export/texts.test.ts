import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { exportBook } from '../../../src/main/export/exportBook.ts';
import { buildMarkdown } from '../../../src/main/export/markdown.ts';
import { buildText } from '../../../src/main/export/text.ts';
import type { Manifest } from '../../../src/shared/book/types.ts';
import { manifest as record } from '../pdf/proof.ts';
import { proof } from './proof.ts';

/** The texts of one chapter, or of several, without anything around them. */
const written = (build: typeof buildMarkdown, ...chapters: string[]) => {
  const body = chapters.map((_, at) => ({ type: 'chapter', id: `c${at}`, title: '', unnumbered: true }));
  const bare = { marrowleafStatement: false, copyrightShowTitle: false, body };
  const texts = Object.fromEntries(chapters.map((text, at) => [`c${at}`, text]));
  return build(record(bare), texts, { includeTitlePage: false });
};

test('lists stay nested in Markdown, and each item has its mark once', () => {
  const cases: [md: string, exported: string][] = [
    ['1. one\n\n   more\n2. two', '1. one\n\n   more\n\n2. two'],
    [
      '9. nine\n10. ten\n    1. inner\n       - deep\n11. last',
      '9. nine\n\n10. ten\n\n    1. inner\n\n       - deep\n\n11. last',
    ],
    ['- a\n\n+ b', '- a\n\n+ b'],
    ['1. a\n\n1) b', '1. a\n\n1) b'],
    ['> - a\n> - b\n>\n>   c', '> - a\n>\n> - b\n>\n>   c'],
    ['- a\n\n  > b\n- c', '- a\n\n  > b\n\n- c'],
    ['- a\n\n## Head\n\n- b', '- a\n\n### Head\n\n- b'],
  ];
  for (const [md, exported] of cases) assert.equal(written(buildMarkdown, md), `${exported}\n`, md);
});

test('a plain text', async (t) => {
  const { manifest, texts, options } = await proof(t);
  const text = buildText(manifest, texts, options);
  assert.doesNotMatch(text, /(?<!\r)\n|\r\r/);
  const lines = text.split('\r\n');
  const has = (...expected: string[]) => {
    const at = lines.indexOf(expected[0]!);
    assert.deepEqual(lines.slice(at, at + expected.length), expected);
  };
  has('Low water stood at six.[a] The tables said so,[1] and so did the bell.', '', '* * *');
  has('Notes', '', '[a] By the harbour clock, which is slow.', '    A second paragraph, with emphasis.', '');
  has('1. The lamp, and oil for it.', '', '   Oil for two nights.', '', '2. Charts:');
  has('    Time, gentlemen.', '', '[Note on “Time, gentlemen.”: Who says it?]');
  has('[Picture: Lost]');
  assert.equal(lines.filter((line) => line.startsWith('Built with Marrowleaf')).length, 1);
  assert.equal(written(buildText, 'Only this.'), 'Only this.\r\n');
});

test('a Markdown file has its pictures beside it, each where its link leads', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'markdown-'));
  t.after(() => rm(folder, { recursive: true }));
  const { manifest, texts, options } = await proof(t);
  const { dir } = { dir: options.bookDir };
  await writeFile(join(dir, 'images/marrowleaf-logo.png'), await readFile(join(dir, 'images/arrow.png')));
  const own = { ...texts, own: '![](images/marrowleaf-logo.png)' };
  const withOwn = { ...manifest, back: [{ type: 'chapter', id: 'own', title: '', file: '' }] } as Manifest;
  const file = join(folder, 'Harbour #2 (new).md');
  const notices = await exportBook(withOwn, own, 'md', file, options);
  assert.deepEqual(notices, { missingImages: ['images/nowhere.png'], imageFolder: 'Harbour #2 (new)_images' });

  const md = await readFile(file, 'utf8');
  const links = Array.from(md.matchAll(/!\[[^\]]*\]\(([^ )]+)/g), ([, link]) => decodeURIComponent(link!));
  const there = (await readdir(folder, { recursive: true })).map((name) => name.replaceAll('\\', '/'));
  assert.deepEqual(
    [...new Set(links)].filter((link) => !there.includes(link)),
    ['Harbour #2 (new)_images/nowhere.png'],
  );
  assert.equal(new Set(links).size, 8, 'the logo has not taken the place of a picture');

  const bare = await exportBook(record({ title: 'Bare' }), {}, 'md', join(folder, 'Bare.md'), {});
  assert.deepEqual(bare, { missingImages: [], imageFolder: null });
});
