import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { DEFAULT_EPUB } from '../../../src/shared/book/epubOptions.ts';
import { mergePdfOptions } from '../../../src/shared/book/pdfOptions/index.ts';
import type { ExportPictures, ExportRequest } from '../../../src/shared/export/types.ts';
import type { Unsaved } from '../../../src/window/app/flush.ts';
import { Exporting, type ExportTools } from '../../../src/window/export/exporting.ts';

const PAGE = { enabled: false, place: 'back', toc: false, blurb: '' };
const PICTURES: ExportPictures = {
  pictures: [{ src: 'images/a.png', caption: '', chapter: 'One', found: true, width: 1, height: 1, bytes: 1 }],
  descriptions: {},
};

/** A dialog over a main process that answers as told, with everything that it was asked and that the writer was told. */
async function dialog(settings: object = {}, answers: Record<string, unknown> = {}, unsaved: Unsaved[] = []) {
  const asked: [string, ...unknown[]][] = [];
  const told: string[] = [];
  const given: Record<string, unknown> = {
    'export:preview': {
      names: { pdf: 'a.pdf', epub: 'a.epub', docx: 'a.docx', txt: 'a.txt' },
      ...{ pdf: mergePdfOptions({ draft: { mode: 'draft', marks: true } }), epub: DEFAULT_EPUB, index: null },
      seriesPage: { id: 's1', name: 'Tide', books: 2, page: PAGE },
    },
    'export:pictures': { pictures: [], descriptions: {} },
    'export:epubSize': { bytes: 1, pictureBytes: 0, originalPictureBytes: 0 },
    'export:run': { file: '/out/a.txt', pcn: '', pcnReused: false, indexWanted: false, indexMissing: false },
    ...answers,
  };
  const request = (async (channel: string, ...args: unknown[]) => {
    asked.push([channel, ...args]);
    return given[channel];
  }) as unknown as ExportTools['request'];
  const exporting = new Exporting({
    ...{ bookId: 'b1', request },
    toast: (message) => String(told.push(message)),
    settings: () =>
      ({ lastExportFormat: 'txt', exportSceneBreaks: 'standard', exportDocPage: 'a4', ...settings }) as never,
    reloadSettings: async () => {},
    saveSettings: async (changes) => asked.push(['save', changes]),
    saveDetails: async () => false,
    beforeExport: async () => unsaved,
    onClose: () => told.push('closed'),
  });
  await exporting.open();
  const runs = () => asked.filter(([channel]) => channel === 'export:run').map((call) => call[3] as ExportRequest);
  return { exporting, asked, told, runs, sizes: () => asked.filter(([channel]) => channel === 'export:epubSize') };
}

test('the dialog sends what was chosen, and the banner only once the writer has touched it', async () => {
  const { exporting, asked, told, runs } = await dialog();
  assert.equal(exporting.getView().format, 'txt');
  assert.equal(exporting.getView().pdf?.draft.mode, 'none', 'an export begins without draft marks');
  await exporting.run();
  exporting.choose({ banner: false, sceneBreaks: 'escaped', includeNotes: true });
  exporting.setSeriesPage({ enabled: true });
  await exporting.run();
  exporting.choose({ format: 'pdf' });
  await exporting.run();
  const [first, second, pdf] = runs();
  assert.equal('banner' in first!, false);
  assert.partialDeepStrictEqual(second, { banner: false, sceneBreaks: 'escaped', includeNotes: true, docPage: 'a4' });
  assert.deepEqual(['banner' in pdf!, 'sceneBreaks' in pdf!, pdf!.includeNotes], [false, false, false]);
  assert.equal(new Set(runs().map(({ buildToken }) => buildToken)).size, 3);
  assert.deepEqual(
    asked.filter(([channel]) => channel === 'series:page'),
    [['series:page', 's1', { ...PAGE, enabled: true }]],
    'the page of the series is saved once',
  );
  assert.deepEqual(told.slice(0, 2), ['Exported.', 'closed']);
});

test('the writer is told what was left out, and where to turn it on', async () => {
  const { exporting, told } = await dialog(
    {},
    { 'export:run': { file: 'a.txt', leftOut: { notes: 1, citations: 3 } } },
  );
  await exporting.run();
  assert.equal(
    told[1],
    '1 note and 3 citations in the text were left out, because they are off for this book. Turn them on in Book details → Citations and notes.',
  );
});

test('what a preview has saved is not lost with the dialog; what it has not saved would be', async () => {
  const { exporting } = await dialog({}, { 'export:pdfPreview': { pages: 1, gutter: 0.5 } });
  const { epub } = exporting.getView();
  assert.equal(exporting.isChanged, false);
  exporting.changePdf((now) => ({ ...now, draft: { ...now.draft, marks: true } }));
  exporting.setSeriesPage({ enabled: true });
  assert.equal(exporting.isChanged, true);
  await exporting.preview();
  assert.equal(exporting.isChanged, false);
  exporting.setEpub({ ...epub!, opening: 'dropcap' });
  await exporting.preview();
  assert.equal(exporting.isChanged, true);
  exporting.close();
});

test('nothing is exported while a chapter is not saved', async () => {
  const { exporting, told, runs } = await dialog({}, {}, [{ what: 'your last edits in Chapter 3' }]);
  await exporting.run();
  assert.deepEqual([runs().length, exporting.getView().busy], [0, undefined]);
  assert.match(told.join(), /^Nothing was exported, because .*your last edits in Chapter 3/);
});

test('an e-book is measured once its options rest, and asks about pictures that nobody described', async () => {
  const { exporting, runs, sizes } = await dialog({ lastExportFormat: 'epub' }, { 'export:pictures': PICTURES });
  for (const opening of ['dropcap', 'smallcaps', 'plain'] as const) exporting.setEpub({ ...DEFAULT_EPUB, opening });
  await sleep(400);
  assert.equal(sizes().length, 1);
  assert.equal(exporting.getView().size?.bytes, 1);

  await exporting.run();
  assert.deepEqual([exporting.getView().asks, runs().length], ['check', 0]);
  exporting.describeAndExport();
  exporting.takeDescriptions({ 'images/a.png': '' });
  await sleep(10);
  assert.equal(runs().length, 1);
  exporting.close();
});

test('sizes of an e-book are worked out one after the other, and only for the last options', async () => {
  const first = Promise.withResolvers<object>();
  const { exporting, sizes } = await dialog({ lastExportFormat: 'epub' }, { 'export:epubSize': first.promise });
  for (const opening of ['dropcap', 'smallcaps', 'dropcap'] as const) {
    await sleep(300);
    exporting.setEpub({ ...DEFAULT_EPUB, opening });
  }
  await sleep(300);
  assert.equal(sizes().length, 1);
  first.resolve({ bytes: 1 });
  await sleep(10);
  assert.deepEqual([sizes().length, exporting.getView().size], [2, { bytes: 1 }]);
  exporting.close();
});

test('who exports an e-book before its pictures are read is asked about them, too', async () => {
  const { exporting, runs } = await dialog(
    { lastExportFormat: 'epub' },
    { 'export:pictures': sleep(30, PICTURES), 'export:run': { canceled: true } },
  );
  await Promise.all([exporting.run(), exporting.run()]);
  assert.deepEqual([exporting.getView().asks, exporting.getView().busy, runs().length], ['check', undefined, 0]);
  await exporting.run({ isSettled: true });
  assert.equal(runs().length, 1);
  exporting.close();
});

test('a new PDF is shown as the writer has once answered', async () => {
  const file = '/out/a.pdf';
  const result = {
    file,
    pcn: '26J06A',
    pages: 214,
    insideTotal: 0.8750001,
    missingFont: '',
    missingChars: [...'abcdefghijklmn'],
  };
  for (const [pdfRevealAfterExport, isShown] of [
    ['always', true],
    ['never', false],
  ] as const) {
    const { exporting, asked, told } = await dialog(
      { lastExportFormat: 'pdf', pdfRevealAfterExport },
      { 'export:run': result },
    );
    await exporting.run();
    assert.equal(
      asked.some(([channel]) => channel === 'shell:showItem'),
      isShown,
    );
    assert.deepEqual(
      [told[0], told.at(-1)],
      ['Exported with PCN 26J06A. 214 pages, inside margin 0.875 in.', 'closed'],
    );
    assert.match(told[1]!, /because a font that was added to another bookshelf is missing here/);
    assert.match(told[2]!, /no shapes for a b c d e f g h i j k l …, so they print/);
  }
  const { exporting, asked, told } = await dialog(
    { lastExportFormat: 'pdf', pdfRevealAfterExport: 'ask' },
    { 'export:run': result },
  );
  await exporting.run();
  assert.deepEqual([exporting.getView().created, told.includes('closed')], [file, false]);
  exporting.reveal(false, true);
  assert.deepEqual(asked.at(-1), ['save', { pdfRevealAfterExport: 'never' }]);
  assert.equal(told.at(-1), 'closed');
});

test('a build is cancelled by its own token, and leaves the dialog as it was', async () => {
  const { exporting, asked, told } = await dialog({ lastExportFormat: 'pdf' }, { 'export:run': { canceled: true } });
  const run = exporting.run();
  exporting.takeProgress({ id: 'b1', fraction: 0.4, stage: 'layout' });
  exporting.cancelBuild();
  exporting.cancelBuild();
  assert.equal(exporting.getView().progress?.isCanceling, true);
  await run;
  const token = (asked.find(([channel]) => channel === 'export:run')![3] as ExportRequest).buildToken;
  assert.deepEqual(
    asked.filter(([channel]) => channel === 'export:cancel'),
    [['export:cancel', 'b1', token]],
  );
  assert.deepEqual([told, exporting.getView().busy, exporting.getView().created], [[], undefined, undefined]);
});
