import { ZipFile } from 'yazl';
import { docPage } from '../../../shared/book/docPages.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import { escapeXml } from '../../xml.ts';
import type { ExportOptions } from '../exportOptions.ts';
import { packed } from '../packed.ts';
import { uprightPictures } from '../uprightPictures.ts';
import { ContentWriter, type Media, noteSeries } from './content.ts';
import { notesConfiguration, stylesXml } from './styles.ts';
import { DECLARATION, part } from './xml.ts';

const MIMETYPE = 'application/vnd.oasis.opendocument.text';

/** A book as an OpenDocument text. */
export async function buildOdt(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  options: ExportOptions = {},
): Promise<Uint8Array> {
  const { refs = null, page = docPage(), pcn = '' } = options;
  const pictures = await uprightPictures(options.pictures ?? new Map());
  const writer = new ContentWriter(m, { ...options, pictures });
  const content = writer.write(texts);
  const { foot, end } = noteSeries(refs);

  const zip = new ZipFile();
  const add = (name: string, data: string | Uint8Array, compress = true) =>
    zip.addBuffer(Buffer.from(data), name, { compress });
  add('mimetype', MIMETYPE, false); // first, so that the file tells what it is
  add('META-INF/manifest.xml', manifestXml(writer.media));
  add('content.xml', content);
  add('styles.xml', stylesXml(page, refs ? notesConfiguration(foot, end) : ''));
  add('meta.xml', metaXml(m, texts, pcn));
  for (const { name, bytes } of writer.media) add(name, bytes, false);
  return packed(zip);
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
