import { buffer } from 'node:stream/consumers';
import yazl from 'yazl';

/** A ZIP package of files by their names. */
export function packed(files: Record<string, string | Uint8Array>): Promise<Buffer> {
  const zip = new yazl.ZipFile();
  for (const [name, content] of Object.entries(files))
    zip.addBuffer(Buffer.from(content), name, { compressionLevel: 1 });
  zip.end();
  return buffer(zip.outputStream);
}

/** A Word document of the XML inside its body. */
export const docx = (body: string, files: Record<string, string | Uint8Array> = {}): Promise<Buffer> =>
  packed({
    'word/document.xml': `<?xml version="1.0"?><w:document><w:body>${body}<w:sectPr/></w:body></w:document>`,
    ...files,
  });

/** An e-book of pages by their names, each the inside of its body, with more for its package file. */
export const epub = (
  pages: Record<string, string>,
  {
    metadata = '',
    manifest = '',
    guide = '',
    files = {},
  }: Partial<Record<'metadata' | 'manifest' | 'guide', string>> & {
    files?: Record<string, string | Uint8Array>;
  } = {},
): Promise<Buffer> => {
  const names = Object.keys(pages);
  const items = names.map(
    (name) => `<item id="${name}" href="text/${name}.xhtml" media-type="application/xhtml+xml"/>`,
  );
  const spine = names.map((name) => `<itemref idref="${name}"/>`);
  return packed({
    'META-INF/container.xml': '<container><rootfiles><rootfile full-path="OPS/book.opf"/></rootfiles></container>',
    'OPS/book.opf': `<package><metadata>${metadata}</metadata><manifest>${items.join('')}${manifest}</manifest><spine>${spine.join('')}</spine><guide>${guide}</guide></package>`,
    ...Object.fromEntries(
      names.map((name) => [
        `OPS/text/${name}.xhtml`,
        `<html><head><title/><link rel="stylesheet" href="../look.css"/></head><body>${pages[name]}</body></html>`,
      ]),
    ),
    ...files,
  });
};
