import { matchPangramReport } from '../src/shared/ai/reportText.ts';
import { chapterSchema } from '../src/window/editor/text/schema.ts';
import { quoteFinder } from '../src/window/editor/text/textMap.ts';
import { novel } from '../test/fixtures/novel.ts';
import { compare } from './compare.ts';

const FINDINGS = 120;
const PARAGRAPHS = 150;

const paragraphs = Object.values(novel(0.3).paragraphs).flat();
const schema = chapterSchema();
const doc = schema.node(
  'doc',
  null,
  paragraphs.slice(0, PARAGRAPHS).map((text) => schema.node('paragraph', null, schema.text(text))),
);
const quotes = Array.from({ length: FINDINGS }, (_, at) => paragraphs[at]!.slice(0, 60).trim());

await compare(`${FINDINGS} findings of a review located / each looked for by itself`, {
  ours() {
    const find = quoteFinder(doc);
    for (const quote of quotes) find(quote);
  },
  bare() {
    for (const quote of quotes) quoteFinder(doc)(quote);
  },
});

/** A report on a novel's beginning, so many times over. */
function match(times: number): void {
  const texts = Array.from({ length: times }, () => paragraphs).flat();
  const segments = texts.map((text) => ({ label: 'AI', words: 1, confidence: 'High', text }));
  if (!matchPangramReport(texts.join('\n\n'), segments).ok) throw new Error('The report is for this text.');
}
await compare('a report matched with its text / one on a quarter of it', {
  ours: () => match(4),
  bare: () => match(1),
});
