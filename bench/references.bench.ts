import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import CSL from 'citeproc';
import { Library } from '../src/main/library/index.ts';
import { exportReferences } from '../src/main/references/exportReferences.ts';
import { cslFor } from '../src/main/references/styles.ts';
import { chapterRefs } from '../src/shared/book/markdown/index.ts';
import { cslCitation } from '../src/shared/references/citationEngine.ts';
import { cslItem } from '../src/shared/references/cslItems.ts';
import { citedText, manySources } from '../test/fixtures/citedBook.ts';
import { compare, median } from './compare.ts';

const CHAPTERS = 40;
const CITATIONS = 2000;
const SOURCES = 400;

const base = await mkdtemp(join(tmpdir(), 'marrowleaf-bench-'));
const dir = join(base, 'Cited');
const each = CITATIONS / CHAPTERS;
const body = Array.from({ length: CHAPTERS }, (_, n) => ({
  ...{ type: 'chapter', id: `c${n}`, title: `Chapter ${n}`, file: `chapters/c${n}.md` },
  md: citedText(each, SOURCES, n * each),
}));
await mkdir(join(dir, 'chapters'), { recursive: true });
const references = { citations: true, notes: true, format: 'chicago-notes' };
await writeFile(join(dir, 'book.json'), JSON.stringify({ id: 'cited', title: 'Cited', body, references }));
await writeFile(join(dir, 'sources.json'), JSON.stringify({ version: 1, sources: manySources(SOURCES) }));
for (const { file, md } of body) await writeFile(join(dir, file), md);

try {
  const library = new Library({ getRoot: () => base });
  const { manifest, texts } = await library.loadAllChapters('cited');
  const prepare = () => exportReferences(library, 'cited', manifest, texts);

  const { style, locale, lang } = await cslFor('chicago-notes', 'en-US');
  const items = new Map(
    manySources(SOURCES).map((source) => [`@${source.id}`, { ...cslItem(source), id: `@${source.id}` }]),
  );
  const system = { retrieveLocale: () => locale, retrieveItem: (id: string) => items.get(id)! };
  const processor = new CSL.Engine(system as never, style, lang, true);
  const chapters = Object.values(texts).map((md) => chapterRefs(md).map((ref) => ('cite' in ref ? ref.cite : [])));
  await compare(`${CITATIONS} citation notes made ready for an export / by the bare processor`, {
    ours: prepare,
    bare() {
      for (const cites of chapters) {
        processor.rebuildProcessorState([], 'html');
        processor.rebuildProcessorState(
          cites.map((cite, at) => cslCitation(`c${at}`, cite, at + 1)),
          'html',
        );
      }
    },
    rounds: 5,
  });

  let last = texts.c0!;
  const save = async (): Promise<number> => {
    const md = `${last}\n\nOne more.`;
    const start = performance.now();
    await library.writeChapter('cited', 'c0', md, { base: last });
    last = md;
    return performance.now() - start;
  };
  const alone: number[] = [];
  for (let n = 0; n < 100; n++) alone.push(await save());
  const meanwhile: number[] = [];
  let isDone = false;
  const prepared = prepare().finally(() => {
    isDone = true;
  });
  while (!isDone) meanwhile.push(await save());
  await prepared;
  const ratio = median(meanwhile) / median(alone);
  console.log(`${ratio.toFixed(2).padStart(8)} ×  a chapter saved while citations are formatted / otherwise`);
} finally {
  await rm(base, { recursive: true, force: true });
}
process.exit();
