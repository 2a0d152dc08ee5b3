import assert from 'node:assert/strict';
import { test } from 'node:test';
import { placeOf, syncedPath } from '../../../src/main/cloud/files/paths.ts';
import { settleSpelling } from '../../../src/main/cloud/files/spelling.ts';
import { logSafe } from '../../../src/main/cloud/state/syncLog.ts';

test('what belongs to a book syncs; what belongs to a computer, an agent or another folder does not', () => {
  const cases: [path: string, isSynced: boolean][] = [
    ['book.json', true],
    ['.notes.json', true],
    ['Notes.MD', true],
    ['chapters/README.md', true],
    ['images/photo.png', true],
    ['cover.PNG', true],
    ['characters/ann.md', true],
    ['README.md', false],
    ['_contents.md', false],
    ['chapters/claude.md', false],
    ['chapters/sub/one.md', false],
    ['images/photo.png.tmp', false],
    ['.stats.json', false],
    ['.versions/one.md', false],
    ['prompts/ann.md', false],
  ];
  for (const [path, isSynced] of cases) assert.equal(syncedPath(path), isSynced, path);
  for (const path of ['images/..\\..\\x', '../x.md', 'images/..', 'images/a\\b.png', '/x.md', 'C:/x.md'])
    assert.equal(placeOf('/books/Tide', path), null, path);
});

test('where letter case does not count, a file gets its new name, and of two only one is held', () => {
  const cases: [
    name: string,
    base: string[],
    here: string[],
    there: string[],
    renames: string[][],
    leftOut: string[],
  ][] = [
    ['renamed elsewhere', ['Photo.JPG'], ['Photo.JPG'], ['photo.jpg'], [['Photo.JPG', 'photo.jpg']], []],
    ['renamed here', ['Photo.JPG'], ['photo.jpg'], ['Photo.JPG'], [], []],
    ['two, one of them here', ['Map.png'], ['Map.png'], ['map.png', 'Map.png'], [], ['map.png']],
    ['two, none here yet', [], [], ['map.png', 'Map.png'], [], ['map.png']],
    ['two, of which one was deleted here', ['map.png'], [], ['map.png', 'Map.png'], [], ['Map.png']],
    ['nothing alike', ['a'], ['a'], ['a', 'b'], [], []],
  ];
  for (const [name, base, here, there, renames, leftOut] of cases) {
    const settled = settleSpelling(base, here, there);
    assert.deepEqual([settled.renames, [...settled.leftOut]], [renames, leftOut], name);
  }
});

test('the log names neither a book nor a folder', () => {
  const shelf = { root: '/home/ann/Books', archive: '/home/ann/Books/_Archive' };
  const cases = [
    ['EACCES: /home/ann/Books/Tide/chapters/one.md', 'EACCES: <library>/…'],
    ["open '/home/ann/Books/_Archive/Tide' failed", "open '<archive>/…' failed"],
    ['The book in the folder "Tide" and “Ebb”', 'The book in the folder "…" and “…”'],
  ];
  for (const [text, safe] of cases) assert.equal(logSafe(text!, shelf), safe);
});
