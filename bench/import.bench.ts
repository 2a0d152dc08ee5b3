import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { SaxesParser } from 'saxes';
import { ImportReview } from '../src/main/import/analysis/index.ts';
import { openArchive } from '../src/main/import/readers/archive.ts';
import { escapeXml } from '../src/main/xml.ts';
import { countWords, runsToMd } from '../src/shared/book/markdown/index.ts';
import { novel } from '../test/fixtures/novel.ts';
import { docx, epub, packed } from '../test/main/import/packed.ts';
import { compare } from './compare.ts';

// A novel of 210,000 words as other programs write it. The least that reading it costs: to unpack it, to go through its
// XML once, to write its paragraphs as chapter text, and to count its words.

const { paragraphs } = novel();
const chapters = Object.values(paragraphs).map((texts, at) => ({ title: `Chapter ${at + 1}`, texts }));
const texts = chapters.flatMap((chapter) => chapter.texts);

const wordRun = (text: string) =>
  `<w:r w:rsidRPr="00A1B2C3"><w:rPr><w:rFonts w:ascii="Garamond" w:hAnsi="Garamond"/><w:lang w:val="en-US"/></w:rPr><w:t xml:space="preserve">${escapeXml(text)}</w:t></w:r>`;
const wordParagraph = (text: string, style = 'Normal') => {
  const half = text.indexOf(' ', text.length / 2);
  const runs = half < 0 ? wordRun(text) : wordRun(text.slice(0, half)) + wordRun(text.slice(half));
  return `<w:p w:rsidR="00A1B2C3" w:rsidRDefault="00A1B2C3"><w:pPr><w:pStyle w:val="${style}"/></w:pPr>${runs}</w:p>`;
};

const officeStyles = ['P1', 'P2'].map(
  (name) => `<style:style style:name="${name}" style:family="paragraph" style:parent-style-name="Standard"/>`,
);
/** Editors leave a span around whatever was once typed anew. */
const officeParagraph = (text: string) => {
  const half = text.indexOf(' ', text.length / 2);
  const [start, end] = half < 0 ? [text, ''] : [text.slice(0, half), text.slice(half)];
  return `<text:p text:style-name="P2">${escapeXml(start)}<text:span text:style-name="T1">${escapeXml(end)}</text:span></text:p>`;
};

const files = {
  'novel.docx': await docx(
    chapters
      .map(({ title, texts }) => [wordParagraph(title), ...texts.map((text) => wordParagraph(text))].join(''))
      .join(''),
  ),
  'novel.odt': await packed({
    'content.xml': `<office:document-content><office:automatic-styles>${officeStyles.join('')}</office:automatic-styles><office:body><office:text>${chapters
      .map(
        ({ title, texts }) =>
          `<text:h text:outline-level="1" text:style-name="P1">${title}</text:h>${texts.map(officeParagraph).join('')}`,
      )
      .join('')}</office:text></office:body></office:document-content>`,
  }),
  'novel.epub': await epub(
    Object.fromEntries(
      chapters.map(({ title, texts }, at) => [
        `c${at}`,
        `<h1>${title}</h1>${texts.map((text) => `<p class="indent">${escapeXml(text)}</p>\n`).join('')}`,
      ]),
    ),
  ),
};

const folder = await mkdtemp(join(tmpdir(), 'marrowleaf-bench-'));
const review = new ImportReview();
for (const [name, bytes] of Object.entries(files)) {
  const file = join(folder, name);
  await writeFile(file, bytes);
  await compare(`a novel read from ${name.slice(-4)} / unpacked, parsed, written and counted`, {
    ours: () => review.analyze(file),
    async bare() {
      const archive = await openArchive(await readFile(file));
      for (const part of archive.names) new SaxesParser().write(String(await archive.read(part))).close();
      for (const text of texts) runsToMd([{ text }]);
      countWords(texts.join(' '));
    },
    rounds: 15,
  });
}
await rm(folder, { recursive: true });
