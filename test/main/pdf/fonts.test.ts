import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { embeddableFamily } from '../../../src/main/pdf/fonts/faces.ts';
import { askFonts } from '../../../src/main/pdf/fonts/fontJobs.ts';
import { fontAvailability, resolveFontFamily, setCustomFonts } from '../../../src/main/pdf/fonts/fonts.ts';

test('an added font is one that its bookshelf holds, and nothing else that its settings name', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'marrowleaf-fonts-'));
  t.after(() => {
    setCustomFonts([], '');
    rmSync(folder, { recursive: true });
  });
  const dir = join(folder, 'fonts');
  mkdirSync(dir);
  const regular = resolveFontFamily('Literata')!.R.src;
  copyFileSync(regular, join(dir, 'R.ttf'));
  copyFileSync(regular, join(folder, 'outside.ttf'));
  writeFileSync(join(dir, 'text.ttf'), 'no font');
  writeFileSync(join(dir, 'cut.ttf'), readFileSync(regular).subarray(0, 5000));
  const cases: Record<string, boolean> = {
    'R.ttf': true,
    [regular]: true,
    '../outside.ttf': false,
    'text.ttf': false,
    'cut.ttf': false,
    'gone.ttf': false,
    '//server/share/R.ttf': false,
  };
  if (process.platform !== 'win32') {
    execFileSync('mkfifo', [join(dir, 'pipe.ttf')]); // nobody ever writes to it
    cases['pipe.ttf'] = false;
  }
  const fonts = Object.keys(cases).map((file, at) => ({
    id: `custom:${at}`,
    label: file,
    files: { R: { file, postscript: '' } },
  }));
  const strange = ['custom:..', 'custom:', 'custom:a/b', 'other'].map((id) => ({ ...fonts[0], id }));
  setCustomFonts([...fonts, ...strange, null], dir);
  const added = (await fontAvailability()).filter(({ custom }) => custom);
  assert.deepEqual(
    Object.fromEntries(added.map((font) => [font.label.replace(' (custom)', ''), font.available])),
    cases,
  );
  const { R, I, B, BI } = resolveFontFamily('custom:0')!;
  assert.deepEqual([I, B, BI], [R, R, R]);

  // Damaged inside, it opens still.
  writeFileSync(join(dir, 'damaged.ttf'), readFileSync(regular).fill(0xff, 20_000));
  const files = { R: { file: 'R.ttf', postscript: '' }, I: { file: 'damaged.ttf', postscript: '' } };
  setCustomFonts(
    [
      { id: 'custom:a', label: 'A', files },
      { id: 'custom:b', label: 'B', files: { R: files.I } },
    ],
    dir,
  );
  assert.notEqual(resolveFontFamily('custom:b'), undefined);
  assert.deepEqual(embeddableFamily('custom:a')?.I, R);
  assert.equal(embeddableFamily('custom:b'), undefined);
});

test('a damaged font that is read without end is given up, and those after it are read', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'marrowleaf-fonts-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const regular = resolveFontFamily('Literata')!.R.src;
  const font = readFileSync(regular);
  // Its names are 60,000, all of them as long as the table, and the file is a collection that has it ten times: the thread
  // would be at them for most of a minute.
  const count = 60_000;
  const names = Buffer.alloc(6 + 12 * count);
  names.writeUInt16BE(count, 2);
  for (let at = 6; at < names.length; at += 12)
    for (const [place, value] of [3, 1, 0x409, 1, 60_000, 0].entries()) names.writeUInt16BE(value, at + 2 * place);
  const entry = font.indexOf('name', 0, 'latin1');
  font.writeUInt32BE(font.length, entry + 8);
  font.writeUInt32BE(names.length, entry + 12);
  const faces = 10;
  const collection = Buffer.alloc(4 * (3 + faces));
  collection.write('ttcf');
  for (const [at, value] of [0x10000, faces, ...Array(faces).fill(collection.length)].entries())
    collection.writeUInt32BE(value, 4 * (1 + at));
  // Tables are counted from the beginning of the file.
  for (let table = 0; table < font.readUInt16BE(4); table++) {
    const offset = 12 + 16 * table + 8;
    font.writeUInt32BE(font.readUInt32BE(offset) + collection.length, offset);
  }
  const damaged = join(folder, 'damaged.ttc');
  writeFileSync(damaged, Buffer.concat([collection, font, names]));

  const fonts = [regular, damaged, regular].map((file) => ({ file }));
  const found = await askFonts('faces', fonts, [], 5000);
  assert.deepEqual(
    found.map((faces) => faces.map(({ family }) => family)),
    [['Literata'], [], ['Literata']],
  );
  assert.deepEqual(await askFonts('canEmbed', fonts.slice(2), false), [true]);
});
