import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { buildOdt } from '../../../src/main/export/odt/package.ts';
import { textXml } from '../../../src/main/export/odt/xml.ts';
import { parseXml } from '../../../src/main/xml.ts';
import { proof } from './proof.ts';
import { unzipped } from './unzipped.ts';

test('every part of the package is well-formed, and every style and file that the text names is there', async (t) => {
  const { manifest, texts, options } = await proof(t);
  const data = await buildOdt(manifest, texts, options);
  if (process.env.KEEP_EXPORTS) writeFileSync(join(process.env.KEEP_EXPORTS, 'proof.odt'), Buffer.concat(data));
  const files = await unzipped(data);
  assert.equal([...files.keys()][0], 'mimetype');
  for (const [name, bytes] of files) if (name.endsWith('.xml')) parseXml(bytes.toString());
  const content = files.get('content.xml')!.toString();
  const styles = new Set(
    [...(content + files.get('styles.xml')).matchAll(/style:name="([^"]+)"/g)].map(([, name]) => name),
  );
  for (const [, name] of content.matchAll(/(?:text|draw):style-name="([^"]+)"/g)) assert.ok(styles.has(name), name);
  for (const [, name] of content.matchAll(/xlink:href="(Pictures[^"]+)"/g)) assert.ok(files.has(name!), name);
});

test('comments stand on headings, list items and quotations alike', async (t) => {
  const { manifest, texts, options } = await proof(t);
  const count = async (includeNotes: boolean) =>
    (await unzipped(await buildOdt(manifest, texts, { ...options, includeNotes })))
      .get('content.xml')!
      .toString()
      .split('<office:annotation>').length - 1;
  const open = Object.values(options.notes).flat().length;
  assert.deepEqual([await count(true), await count(false)], [open, 0]);
});

test('blanks and tabs stay as many as they are', () => {
  const cases = [
    ['a  b', 'a <text:s text:c="1"/>b'],
    [' a\tb', '<text:s/>a<text:tab/>b'],
    ['a & <b>', 'a &amp; &lt;b&gt;'],
  ];
  for (const [text, xml] of cases) assert.equal(textXml(text), xml);
});
