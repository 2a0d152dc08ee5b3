import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ConversionView, PdfTextPages } from '../../../src/shared/import/types.ts';
import { type AnalysisTools, analyzeManuscript, type PdfChoice } from '../../../src/window/import/analyzeManuscript.ts';
import { Conversions } from '../../../src/window/import/conversions.ts';
import { analysis } from './manuscript.ts';

const page = (text: string, images = 0) => ({
  w: 9,
  h: 9,
  images,
  items: [{ s: text, x: 0, y: 0, w: 9, h: 9, f: '' }],
});
const TEXT = 'Enough words for a page of text.';

test('the writer is asked about a PDF only when something of it would be lost', async () => {
  const cases: [pages: PdfTextPages['pages'], choice: PdfChoice, asked: number, isRead: boolean][] = [
    [[page(TEXT), page('')], 'cancel', 0, true],
    [[page(TEXT), page('', 1)], 'import', 1, true],
    [[page(TEXT, 2)], 'cancel', 1, false],
    [[page('', 1)], 'converting', 1, false],
  ];
  for (const [pages, choice, expected, isRead] of cases) {
    const asked: string[] = [];
    const result = await analyzeManuscript('/in/Weir.PDF', {
      readPdf: async () => ({ pages, fonts: {} }),
      analyzePdf: async () => analysis([]),
      onReading: () => {},
      async check(file) {
        asked.push(file);
        return choice;
      },
      signal: new AbortController().signal,
    } as Partial<AnalysisTools> as AnalysisTools);
    assert.deepEqual([asked.length, 'analysis' in result], [expected, isRead]);
  }
});

test('a PDF that cannot be read says why', async () => {
  const sentences = {
    'No password given': /^Error: This PDF is password-protected/,
    'Bad XRef': /as a PDF \(Bad XRef\)\.$/,
  };
  for (const [fault, sentence] of Object.entries(sentences)) {
    const progress: unknown[] = [];
    const tools = {
      readPdf: () => Promise.reject(new Error(fault)),
      onReading: (one?: unknown) => progress.push(one),
    } as Partial<AnalysisTools> as AnalysisTools;
    await assert.rejects(analyzeManuscript('a.pdf', tools), sentence);
    assert.deepEqual(progress, [{ page: 0, pages: 0 }, undefined]);
  }
});

test('a converted PDF is imported from its text, and what was kept of the conversion goes', async () => {
  const log: string[] = [];
  const job = { id: 'a1', name: 'Scan.pdf', status: 'running', output: '' } as ConversionView;
  const done: ConversionView = { ...job, status: 'done', output: '/in/Scan.md' };
  const conversions = new Conversions({
    request: (async (channel: string, id = '') => {
      log.push(`${channel} ${id}`);
      return channel === 'pdfconvert:list' ? [job, { ...job, id: 'b2' }] : true;
    }) as never,
    toast: (message) => String(log.push(message)),
    importFile: async (file) => void log.push(`import ${file}`),
  });
  const ids = () => conversions.getView().all.map(({ id }) => id);
  await conversions.load();
  conversions.take({ ...job, id: 'b2', status: 'failed', error: 'No.' });
  conversions.take(done);
  assert.deepEqual([ids(), conversions.getView().announced], [['a1', 'b2'], done]);
  await conversions.import(done);
  assert.deepEqual([ids(), conversions.getView().announced], [['b2'], undefined]);
  assert.deepEqual(log, [
    'pdfconvert:list ',
    'The conversion of “Scan.pdf” stopped: No.',
    'pdfconvert:discard a1',
    'import /in/Scan.md',
  ]);
});

test('the text of a PDF with missing pages is imported, and its conversion stays for these', async () => {
  const log: string[] = [];
  const job = { id: 'a1', name: 'Scan.pdf', status: 'failed', error: 'No.', output: '/kept/Scan.md' } as ConversionView;
  const conversions = new Conversions({
    request: (async (channel: string) => void log.push(channel)) as never,
    toast: () => '',
    importFile: async (file) => void log.push(`import ${file}`),
  });
  conversions.take(job);
  await conversions.import(job);
  assert.deepEqual([log, conversions.getView().all], [['import /kept/Scan.md'], [job]]);
});
