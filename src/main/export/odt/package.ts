import { docPage } from '../../../shared/book/docPages.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import { escapeXml } from '../../xml.ts';
import type { ExportOptions } from '../exportOptions.ts';
import { type PackedFile, type Pieces, packed } from '../packed.ts';
import { ContentWriter, type Media, noteSeries } from './content.ts';
import { notesConfiguration, stylesXml } from './styles.ts';
import { DECLARATION, part } from './xml.ts';

const MIMETYPE = 'application/vnd.oasis.opendocument.text';

/** A book as an OpenDocument text. */
export async function buildOdt(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  options: ExportOptions = {},
): Promise<Pieces> {
  const { refs = null, page = docPage(), pcn = '' } = options;
  const writer = new ContentWriter(m, options);
  const content = writer.write(texts);
  const { foot, end } = noteSeries(refs);

  return packed([
    { name: 'mimetype', content: MIMETYPE, compress: false }, // first, so that the file tells what it is
    { name: 'META-INF/manifest.xml', content: manifestXml(writer.media) },
    { name: 'content.xml', content },
    { name: 'styles.xml', content: stylesXml(m, page, refs ? notesConfiguration(foot, end) : '') },
    { name: 'meta.xml', content: metaXml(m, texts, pcn) },
    ...writer.media.map(({ name, content }): PackedFile => ({ name, content, compress: false })),
  ]);
}

function manifestXml(media: readonly Media[]): string {
  const files = [
    ...['content.xml', 'styles.xml', 'meta.xml'].map((name) => [name, 'text/xml']),
    ...media.map(({ name, type }) => [name, type]),
  ].map(([name, type]) => `<manifest:file-entry manifest:full-path="${name}" manifest:media-type="${type}"/>`);
  return (
    `${DECLARATION}<manifest:manifest xmlns:manifest="urn:oasis:names:tc:opendocument:xmlns:manifest:1.0" ` +
    'manifest:version="1.3"><manifest:file-entry manifest:full-path="/" manifest:version="1.3" ' +
    `manifest:media-type="${MIMETYPE}"/>${files.join('')}</manifest:manifest>`
  );
}

function metaXml(m: Manifest, texts: Readonly<Record<string, string>>, pcn: string): string {
  const moment = new Date().toISOString().slice(0, 19);
  const words = Object.values(texts).reduce((sum, text) => sum + (text.match(/\S+/g)?.length ?? 0), 0);
  return part(
    'document-meta',
    `<office:meta><meta:generator>Marrowleaf</meta:generator><dc:title>${escapeXml(textOf(m.title))}</dc:title>` +
      `<dc:creator>${escapeXml(textOf(m.author))}</dc:creator>` +
      `${pcn && `<meta:keyword>PCN ${escapeXml(pcn)}</meta:keyword>`}` +
      `<meta:creation-date>${moment}</meta:creation-date><dc:date>${moment}</dc:date>` +
      `<meta:document-statistic meta:word-count="${words}"/></office:meta>`,
  );
}
