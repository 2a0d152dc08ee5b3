import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { newProgram } from '../program.ts';

test('a picture of a book is previewed, and its print resolution follows the page', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const { id } = await program.library.createBook({ title: 'Tide' });
  const picture = sharp({ create: { width: 600, height: 300, channels: 3, background: 'teal' } });
  const { src } = await program.library.addImage(id, await picture.png().toBuffer());
  const chapters = join(program.settings.libraryPath, 'Tide', 'chapters');
  await writeFile(join(chapters, 'map.md'), `# Map\n\n![](${src} "width=50")\n\n![](${src} "width=100")`);
  assert.ok((await program.ask('book:open', id)).ok);

  const preview = await program.ask('pdf:picturePreview', id, src);
  assert.ok(preview.ok && preview.data?.after.startsWith('data:image/png;base64,'));
  const outside = await program.ask('pdf:picturePreview', id, '../book.json');
  assert.equal(!outside.ok && outside.error.code, 'BAD_IMAGE');

  const resolution = async (options: object | null) => {
    const reply = await program.ask('pdf:pictureResolution', id, options as never);
    assert.ok(reply.ok && reply.data);
    return reply.data.pictures;
  };
  const [own, ...others] = await resolution(null);
  assert.deepEqual([own?.src, own?.width, others.length], [src, 600, 0]);
  assert.ok(Math.abs(own!.ppi - 2 * own!.minPpi) < 0.2);
  // A writer who tries one page after another gets the answer for the last.
  const [none, [wide], saved] = await Promise.all([
    resolution({ trim: '5x8' }),
    resolution({ trim: '8.5x11' }),
    resolution(null),
  ]);
  assert.ok(wide!.ppi < own!.ppi);
  assert.deepEqual([none, saved], [[], [own]]);
});
