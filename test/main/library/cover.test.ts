import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { test } from 'node:test';
import sharp from 'sharp';
import { bookshelf, copiesIn, snapshot } from './shelf.ts';

const blank = (width: number, height: number) => sharp({ create: { width, height, channels: 3, background: '#456' } });
const record = (more: object = {}) => ({ id: 'b1', title: 'Tide', ...more });

/** A BMP of one colour: the format that no picture package writes. */
function bmp(width: number, height: number): Buffer {
  const row = Math.ceil((width * 3) / 4) * 4;
  const file = Buffer.alloc(54 + row * height, 0x60);
  file.fill(0, 0, 54).write('BM');
  const header = [
    [2, file.length],
    [10, 54],
    [14, 40],
    [18, width],
    [22, height],
    [26, 1 | (24 << 16)],
  ] as const;
  for (const [at, value] of header) file.writeUInt32LE(value, at);
  return file;
}

test('any picture becomes a cover: upright, and no higher than print needs', async (t) => {
  const shelf = await bookshelf(t, {
    'Tide/book.json': record(),
    '../photo.jpg': await blank(900, 600).withMetadata({ orientation: 6 }).jpeg().toBuffer(),
    '../tall.png': await blank(500, 7200).png().toBuffer(),
    '../old.bmp': bmp(301, 250),
  });
  const { library, at, json } = shelf;
  const sizes: Record<string, [number, number]> = {
    'photo.jpg': [600, 900],
    'tall.png': [250, 3600],
    'old.bmp': [301, 250],
  };
  for (const [file, size] of Object.entries(sizes)) {
    await library.chooseCover('b1', at(`../${file}`));
    const { format, width, height } = await sharp(at('Tide/cover.jpg')).metadata();
    assert.deepEqual([format, width, height], ['jpeg', ...size], file);
  }
  assert.equal((await json('Tide/book.json')).cover, 'cover.jpg');
  assert.equal(await library.coverFile('b1'), at('Tide/cover.jpg'));
});

test('of two covers chosen one right after the other, the second stays, however large the first one is', async (t) => {
  const { library, at } = await bookshelf(t, {
    'Tide/book.json': record(),
    '../large.png': await blank(3000, 3500).png().toBuffer(),
    '../small.png': await blank(300, 350).png().toBuffer(),
  });
  await Promise.all(['large', 'small'].map((name) => library.chooseCover('b1', at(`../${name}.png`))));
  assert.equal((await sharp(at('Tide/cover.jpg')).metadata()).width, 300);
});

test('of the covers that others have replaced, the last three stay', async (t) => {
  const { library, at } = await bookshelf(t, { 'Tide/book.json': record(), 'Tide/cover.jpg': 'by hand' });
  for (const cover of ['one', 'two', 'three', 'three', 'four']) await library.setCover('b1', Buffer.from(cover));
  const kept = (await copiesIn(at('Tide'))).map((name) => readFile(at(`Tide/.versions/${name}`), 'utf8'));
  assert.deepEqual(await Promise.all(kept), ['one', 'two', 'three']);
});

test('what makes no cover changes nothing', async (t) => {
  const whole = await blank(300, 300).jpeg().toBuffer();
  const files = {
    '../small.png': await blank(150, 300).png().toBuffer(),
    '../x.jpg': 'text',
    '../cut.jpg': whole.subarray(0, 400),
  };
  const { library, at } = await bookshelf(t, { 'Tide/book.json': record(), ...files });
  const before = await snapshot(at('Tide'));
  for (const file of ['small.png', 'x.jpg', 'cut.jpg', 'gone.jpg']) {
    await assert.rejects(library.chooseCover('b1', at(`../${file}`)), { code: 'BAD_IMAGE' }, file);
  }
  assert.deepEqual(await library.chooseCover('b1'), { canceled: true });
  assert.deepEqual(await snapshot(at('Tide')), before);
});

test('an earlier cover stays when the record cannot be written', async (t) => {
  const { library, at, put } = await bookshelf(t, {
    'Tide/book.json': record({ cover: 'cover.jpg' }),
    'Tide/cover.jpg': 'old',
  });
  await library.locate('b1');
  await put({ 'Tide/book.json': '{' });
  await assert.rejects(library.setCover('b1', Buffer.from('new')), { code: 'BAD_MANIFEST' });
  assert.equal(await readFile(at('Tide/cover.jpg'), 'utf8'), 'old');
});

test('a cover taken off goes to the recycle bin, and nothing else does', async (t) => {
  const covers: [cover: string, goes: boolean][] = [
    ['art/front.png', true],
    ['images/map.png', false],
    ['chapters/one.md', false],
    ['../Ebb/cover.jpg', false],
  ];
  const { library, bin, at, put, json } = await bookshelf(t, { 'Tide/book.json': record(), 'Ebb/cover.jpg': 'x' });
  for (const [cover, goes] of covers) {
    await put({ 'Tide/book.json': record({ cover }), [`Tide/${cover}`]: 'x' });
    await library.removeCover('b1');
    assert.equal((await json('Tide/book.json')).cover, '');
    assert.equal((await readdir(bin)).length, goes ? 1 : 0, cover);
    await rm(bin, { recursive: true });
    await mkdir(bin);
  }
  assert.equal(await readFile(at('Ebb/cover.jpg'), 'utf8'), 'x');
});
