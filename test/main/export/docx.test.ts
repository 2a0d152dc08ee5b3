import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { buildDocumentXml } from '../../../src/main/export/docx/document.ts';
import { buildDocx } from '../../../src/main/export/docx/package.ts';
import { buildOdt } from '../../../src/main/export/odt/package.ts';
import type { Pieces } from '../../../src/main/export/packed.ts';
import { parseXml } from '../../../src/main/xml.ts';
import { CHAPTERS } from '../../fixtures/proofBook.ts';
import { manifest } from '../pdf/proof.ts';
import { proof } from './proof.ts';
import { unzipped } from './unzipped.ts';

test('every part of the document is well-formed and belongs to it', async (t) => {
  const { manifest, texts, options } = await proof(t);
  const data = await buildDocx(manifest, texts, options);
  if (process.env.KEEP_EXPORTS) writeFileSync(join(process.env.KEEP_EXPORTS, 'proof.docx'), Buffer.concat(data));
  const files = await unzipped(data);
  for (const [name, bytes] of files) if (/\.(xml|rels)$/.test(name)) parseXml(bytes.toString());

  const relations = parseXml(files.get('word/_rels/document.xml.rels')!.toString()).children;
  const targets = new Map(relations.map(({ attributes }) => [attributes.Id, attributes]));
  for (const { Target, TargetMode } of targets.values()) assert.ok(TargetMode || files.has(`word/${Target}`), Target);
  const document = files.get('word/document.xml')!.toString();
  for (const [, id] of document.matchAll(/r:(?:embed|id)="([^"]+)"/g)) assert.ok(targets.has(id!), id);
  const drawings = [...document.matchAll(/<wp:docPr id="(\d+)"/g)].map(([, id]) => id);
  assert.equal(new Set(drawings).size, drawings.length, 'each drawing has an id of its own');
  for (const [name, bytes] of files)
    if (/\.(png|jpeg)$/.test(name)) assert.equal((await sharp(bytes).metadata()).orientation, undefined, name);
});

test('word processors check the spelling in the language of the book', async () => {
  for (const [language, word, odt] of [
    ['de', 'de-DE', 'language="de" fo:country="DE"'],
    ['zh-Hant', 'zh-TW', 'language="zh" fo:country="TW"'],
    ['sr-Latn', 'sr-Latn-RS', 'language="sr" fo:script="Latn" fo:country="RS"'],
    ['', 'en-US', 'language="en" fo:country="US"'],
  ]) {
    const book = manifest({ language });
    const styles = async (data: Pieces, name: string) => (await unzipped(data)).get(name)!.toString();
    const found = await styles(await buildDocx(book, {}), 'word/styles.xml');
    assert.ok(found.includes(`<w:lang w:val="${word}" w:eastAsia="${word}"`), word);
    assert.ok((await styles(await buildOdt(book, {}), 'styles.xml')).includes(`fo:${odt}`), odt);
  }
});

test('footnotes counted by chapter make each chapter a section that begins at 1', async (t) => {
  const { manifest, texts, options } = await proof(t);
  const sections = buildDocumentXml(manifest, texts, options).match(/<w:footnotePr>.*?<\/w:footnotePr>/g)!;
  assert.ok(sections.length > 5);
  for (const section of sections) assert.match(section, /numStart w:val="1"\/><w:numRestart w:val="eachSect"/);
});

test('a comment ends before the first footnote, or LibreOffice mixes up the texts of all', async (t) => {
  const { manifest, texts, options } = await proof(t);
  const [comment] = options.notes[CHAPTERS.comments]!;
  const notes = { [CHAPTERS.notes]: [{ ...comment!, quote: 'Low water' }] };
  const document = buildDocumentXml(manifest, texts, { ...options, notes });
  assert.match(document, /<w:commentRangeStart [^>]+>.*Low water.*<w:commentReference .*<w:footnoteReference w:id="1"/);
});

test('an item’s second paragraph has no mark', async (t) => {
  const { manifest, texts, options } = await proof(t);
  const document = buildDocumentXml(manifest, texts, options);
  const before = (words: string) => document.slice(0, document.indexOf(words)).split('<w:p>').at(-1)!;
  assert.match(before('The lamp, and oil'), /w:hanging="360".*1\. /);
  assert.doesNotMatch(before('Oil for two nights'), /w:hanging|1\. /);
});
