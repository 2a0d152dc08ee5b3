import assert from 'node:assert/strict';
import { test } from 'node:test';
import sharp from 'sharp';
import { startProgram } from './program.ts';

const picture = await sharp({ create: { width: 40, height: 30, channels: 3, background: 'teal' } })
  .png()
  .toBuffer();
const noise = { type: 'gaussian', mean: 128, sigma: 50 } as const;
const photo = await sharp({ create: { width: 600, height: 900, channels: 3, background: 'teal', noise } })
  .jpeg()
  .toBuffer();
/** Some kilobytes, and more than a page has room for. */
const vast = await sharp({ create: { width: 6000, height: 5000, channels: 3, background: 'teal' } })
  .png({ palette: true })
  .toBuffer();
const book = { id: '0123456789', title: 'Tides', cover: 'cover.jpg' };
const books = {
  'Tides/book.json': JSON.stringify(book),
  'Tides/images/a map.png': picture,
  'Tides/images/photo.jpg': photo,
  'Tides/images/vast.png': vast,
  'Tides/images/damaged.jpg': photo.subarray(0, photo.length / 2),
  'Tides/cover.jpg': picture,
};

test('the page can do nothing but ask, and see the pictures of books', async () => {
  await using program = await startProgram({ books });
  const { page } = program;
  await page.getByRole('button', { name: 'New book', exact: true }).waitFor();
  const ask = (code: string) => page.evaluate(`(async () => ${code})().catch((error) => error.message)`);
  assert.equal(await ask('typeof require'), 'undefined');
  assert.deepEqual(await ask('Object.keys(bookApi).sort()'), ['flushed', 'invoke', 'on', 'pathForFile']);
  assert.equal(await ask('bookApi.invoke("book:burn")'), 'Blocked channel book:burn');
  assert.equal(await ask('bookApi.on("app:flushed", () => {})'), 'Blocked event app:flushed');
  for (const address of ['https://example.org/', 'https://preview.invalid/index.html', 'bookcover://book/x/1'])
    assert.equal(await ask(`fetch("${address}")`), 'Failed to fetch', address);

  const widthOf = (address: string) =>
    ask(`{ const picture = new Image(); picture.src = ${JSON.stringify(address)};
      await picture.decode().catch(() => {}); return picture.naturalWidth; }`);
  const widths: Record<string, number> = {
    'bookimg://book/0123456789/images/a%20map.png': 40,
    'bookimg://book/0123456789/images/a%20map.png?height=90': 40,
    'bookimg://book/0123456789/images/photo.jpg': 600,
    'bookimg://book/0123456789/images/photo.jpg?height=90': 60,
    'bookimg://book/0123456789/images/damaged.jpg?height=90': 600,
    'bookimg://book/0123456789/images/vast.png': 5000,
    'bookimg://book/0123456789/images/..%2Fcover.jpg': 0,
    'bookimg://book/0123456789/book.json': 0,
    'bookcover://book/0123456789/7': 40,
    'bookcover://book/unknown/7': 0,
    'charimg://set/book/0123456789/..%2Fcover.jpg': 0,
    'file:///etc/passwd': 0,
  };
  for (const [address, width] of Object.entries(widths)) assert.equal(await widthOf(address), width, address);

  // What is no plain record crosses whole, too.
  const scope = JSON.stringify({ kind: 'book', id: book.id });
  assert.deepEqual(
    await ask(`{ await bookApi.invoke('characters:create', ${scope}, { name: 'Ada' });
      const { data } = await bookApi.invoke('characters:read', ${scope}, 'ada');
      return [data.entry.header.get('name'), data.entry.sections.length > 3]; }`),
    ['Ada', true],
  );
});
