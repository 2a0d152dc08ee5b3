import { once } from 'node:events';
import { promisify } from 'node:util';
import { deflate } from 'node:zlib';

/** What the PDF writer has gathered of a page's content. */
interface PageContent {
  buffer: Uint8Array[];
  compress: boolean;
}

const compress = promisify<Uint8Array, Buffer>(deflate);

/** Gathers the file that a document with buffered pages becomes. */
export class PdfFile {
  readonly #doc: PDFKit.PDFDocument;
  readonly #chunks: Uint8Array[] = [];
  readonly #pages: Promise<void>[] = [];

  constructor(doc: PDFKit.PDFDocument) {
    this.#doc = doc;
    doc.on('data', (chunk: Uint8Array) => this.#chunks.push(chunk));
  }

  /** Compresses the finished page in another thread, while the next ones are drawn. */
  closePage(): void {
    const { content } = this.#doc.page as unknown as { content: PageContent };
    this.#pages.push(
      compress(Buffer.concat(content.buffer)).then((packed) => {
        content.buffer = [packed];
        content.compress = false;
      }),
    );
  }

  /** The whole file, in memory of its own. */
  async finish(): Promise<Uint8Array> {
    await Promise.all(this.#pages);
    const end = once(this.#doc, 'end');
    this.#doc.end();
    await end;
    const file = new Uint8Array(this.#chunks.reduce((size, { length }) => size + length, 0));
    let at = 0;
    for (const chunk of this.#chunks) {
      file.set(chunk, at);
      at += chunk.length;
    }
    return file;
  }
}
