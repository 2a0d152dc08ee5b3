import { execFileSync, spawnSync } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import type { TestContext } from 'node:test';
import sharp from 'sharp';
import { DEFAULT_EPUB, EPUB_PICTURE_SIZES } from '../src/shared/book/epubOptions.ts';
import { allChapters } from '../src/shared/book/structure/index.ts';
import type { ExportFormat } from '../src/shared/export/types.ts';
import { novel } from '../test/fixtures/novel.ts';
import { newProgram } from '../test/main/program.ts';
import { compare, median } from './compare.ts';

// Books that leave as e-books and documents, from the request to the finished file.

const PHOTOS = 20;
const program = await newProgram({ after() {} } as unknown as TestContext);
const { libraryPath } = program.settings;
const out = join(libraryPath, '../Out');
await mkdir(out);
program.desktop.showDialog = async ({ at = '' }) => [join(out, `book.${at.split('.').at(-1)}`)];

async function putBook(name: string, manifest: ReturnType<typeof novel>['manifest'], texts: Record<string, string>) {
  const dir = join(libraryPath, name);
  await mkdir(join(dir, 'images'), { recursive: true });
  for (const { chapter } of allChapters(manifest)) {
    chapter.file = `${chapter.id}.md`;
    await writeFile(join(dir, chapter.file), `# ${chapter.title}\n\n${texts[chapter.id]}\n`);
  }
  await writeFile(join(dir, 'book.json'), JSON.stringify({ ...manifest, id: name, title: name }));
  return dir;
}

const exported = async (book: string, format: ExportFormat) => {
  const reply = await program.ask('export:run', book, format, { buildToken: '' });
  if (!reply.ok || !reply.data || 'canceled' in reply.data) throw new Error(JSON.stringify(reply));
};

const whole = novel();
const dir = await putBook('novel', whole.manifest, whole.texts);
const hasPandoc = spawnSync('pandoc', ['--version']).status === 0;
if (!hasPandoc) console.log('pandoc is not installed.');
else
  for (const format of ['epub', 'docx', 'odt'] as const) {
    const chapters = allChapters(whole.manifest).map(({ chapter }) => join(dir, chapter.file));
    const delay = monitorEventLoopDelay({ resolution: 1 });
    const shares: number[] = [];
    await compare(`a novel as ${format.toUpperCase()} / by pandoc`, {
      async ours() {
        delay.reset();
        delay.enable();
        const start = performance.now();
        await exported('novel', format);
        const took = performance.now() - start;
        delay.disable();
        shares.push(delay.max / 1e6 / took);
      },
      bare: () => execFileSync('pandoc', [...chapters, '--metadata=title:Novel', '-o', join(out, `pandoc.${format}`)]),
      rounds: 3,
    });
    console.log(`(the process that saves stood still for ${Math.round(100 * median(shares))} % of it)`);
  }

// Photographs of 12 megapixels with as much detail as a camera's.
const noise = await sharp({
  create: {
    width: 1000,
    height: 750,
    channels: 3,
    background: '#000',
    noise: { type: 'gaussian', mean: 128, sigma: 40 },
  },
})
  .resize(4000, 3000)
  .jpeg({ quality: 92 })
  .toBuffer();
const small = novel(0.05);
const first = Object.keys(small.texts)[0]!;
const names = Array.from({ length: PHOTOS }, (_, at) => `images/photo${at}.jpg`);
small.texts[first] += `\n\n${names.map((name) => `![A view](${name})`).join('\n\n')}`;
const album = await putBook('album', small.manifest, small.texts);
for (const [at, name] of names.entries())
  await writeFile(
    join(album, name),
    await sharp(noise)
      .modulate({ hue: at * 18 })
      .jpeg({ quality: 92 })
      .toBuffer(),
  );
const photos = await Promise.all(
  names.map((_, at) =>
    sharp(noise)
      .modulate({ hue: at * 18 })
      .jpeg({ quality: 92 })
      .toBuffer(),
  ),
);
const [forReaders] = EPUB_PICTURE_SIZES;
let round = 0;
await compare(`an e-book with ${PHOTOS} photographs / each made smaller after the other`, {
  async ours() {
    round++; // another picture each time, or the copy made before would do
    for (const [at, name] of names.entries())
      await writeFile(join(album, name), Buffer.concat([photos[at]!, Buffer.from([round])]));
    const start = performance.now();
    await exported('album', 'epub');
    return { took: performance.now() - start };
  },
  async bare() {
    for (const photo of photos)
      await sharp(photo)
        .resize({ width: forReaders.maxPx, height: forReaders.maxPx, fit: 'inside' })
        .jpeg({ quality: forReaders.quality })
        .toBuffer();
  },
  rounds: 3,
});
const size = (banner: boolean) => program.ask('export:epubSize', 'album', { ...DEFAULT_EPUB, banner });
await compare('the size of that e-book with another option / its first time', {
  ours: () => size(round++ % 2 === 0),
  async bare() {
    round++;
    for (const [at, name] of names.entries())
      await writeFile(join(album, name), Buffer.concat([photos[at]!, Buffer.from([round])]));
    const start = performance.now();
    await size(true);
    return { took: performance.now() - start };
  },
  rounds: 3,
});
process.exit();
