import assert from 'node:assert/strict';
import { readdir, truncate, writeFile } from 'node:fs/promises';
import { test } from 'node:test';
import sharp from 'sharp';
import { pictureFact } from '../../../src/main/library/pictures/bookPictures.ts';
import { bookshelf } from './shelf.ts';

const blank = (width: number, height: number) => sharp({ create: { width, height, channels: 3, background: '#456' } });
const png = await blank(8, 6).png().toBuffer();

const record = (more: object = {}) => ({ id: 'b1', title: 'Tide', ...more });

test('a picture is stored once, and whole', async (t) => {
  const { library, at } = await bookshelf(t, { 'Tide/book.json': record() });
  const stored = await library.addImage('b1', png, 'C:\\scans\\Map of the Bay.PNG');
  assert.match(stored.src, /^images\/map-of-the-bay-[0-9a-f]{12}\.png$/);
  assert.deepEqual([stored.width, stored.height, stored.bytes], [8, 6, png.length]);
  await writeFile(at(`Tide/${stored.src}`), png.subarray(0, 20));
  assert.deepEqual(await library.addImage('b1', png, 'Map of the Bay.png'), stored);
  assert.deepEqual(await library.imageInfo('b1', stored.src), { width: 8, height: 6, bytes: png.length });
  assert.match((await library.addImage('b1', png, '***.png')).src, /^images\/[0-9a-f]{12}\.png$/);
  assert.equal((await readdir(at('Tide/images'))).length, 2);
});

test('only PNG and JPEG pictures are stored', async (t) => {
  const { library } = await bookshelf(t, { 'Tide/book.json': record() });
  const refused = [Buffer.alloc(0), Buffer.from('GIF89a'), await blank(8, 6).webp().toBuffer()];
  for (const data of refused) await assert.rejects(library.addImage('b1', data), { code: 'BAD_IMAGE' });
});

test('only the book’s pictures are served', async (t) => {
  const files = { 'Tide/book.json': record(), 'Tide/images/deep/map.png': png, 'Tide/cover.jpg': png };
  const { library, at } = await bookshelf(t, files);
  assert.equal(await library.imageFile('b1', 'images\\deep\\map.png'), at('Tide/images/deep/map.png'));
  for (const src of ['images/../cover.jpg', 'images', 'images/deep', 'images/gone.png', '../x', at('Tide/cover.jpg')]) {
    assert.equal(await library.imageFile('b1', src), null, src);
  }
});

test('a picture is measured also behind a large colour profile', async (t) => {
  const plain = await blank(8, 6).jpeg().toBuffer();
  const profile = Buffer.concat([Buffer.from([0xff, 0xe2, 0xff, 0xff]), Buffer.alloc(0xfffd)]);
  const photo = Buffer.concat([plain.subarray(0, 2), profile, profile, plain.subarray(2)]);
  const { library } = await bookshelf(t, { 'Tide/book.json': record(), 'Tide/images/photo.jpg': photo });
  const size = { width: 8, height: 6, bytes: photo.length };
  assert.deepEqual(await pictureFact(library, 'b1', 'images/photo.jpg'), size);
});

test('a picture that cannot be read is not found', async (t) => {
  const { library, at } = await bookshelf(t, { 'Tide/book.json': record(), 'Tide/images/vast.png': '' });
  await truncate(at('Tide/images/vast.png'), 3 * 2 ** 30); // More than can be read in one go.
  assert.equal(await pictureFact(library, 'b1', 'images/vast.png'), null);
});

test('a book’s pictures are listed use by use', async (t) => {
  const chapter = (id: string) => ({ id, title: id, file: `${id}.md` });
  const { library } = await bookshelf(t, {
    'Tide/book.json': record({
      front: [chapter('c1')],
      body: [chapter('c2')],
      pictureDescriptions: { 'images/a.png': 'A bay' },
    }),
    'Tide/c1.md': '![Here](images/a.png)\n\nText.\n\n![](images/a.png "width=40")\n',
    'Tide/c2.md': '![There](images/gone.png)\n\n![](images/a.png)\n',
    'Tide/images/a.png': png,
  });
  const { pictures, reduce } = await library.bookPictures('b1');
  const size = { width: 8, height: 6, bytes: png.length };
  const a = { src: 'images/a.png', description: 'A bay', found: true, ...size };
  const gone = { src: 'images/gone.png', description: '', found: false, width: 0, height: 0, bytes: 0 };
  assert.deepEqual(pictures, [
    { ...a, chapterId: 'c1', section: 'front', nth: 0, caption: 'Here' },
    { ...a, chapterId: 'c1', section: 'front', nth: 1, caption: '' },
    { ...gone, chapterId: 'c2', section: 'body', nth: 0, caption: 'There' },
    { ...a, chapterId: 'c2', section: 'body', nth: 0, caption: '' },
  ]);
  assert.equal(typeof reduce, 'boolean');
});
