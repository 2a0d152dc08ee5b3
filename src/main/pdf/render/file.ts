import { once } from 'node:events';
import { promisify } from 'node:util';
import { deflate } from 'node:zlib';

/** What the PDF writer has gathered of a page's content. */
interface PageContent {
  buffer: Uint8Array[];
  compress: boolean;
}

const compressed = promisify<Uint8Array, { chunkSize: number }, Uint8Array>(deflate);
/** Holds most pages when they are compressed. Each page keeps the whole of it. */
const CHUNK = 4096;

/** Gathers the file that a document with buffered pages becomes. */
export class PdfFile {
  readonly #doc: PDFKit.PDFDocument;
  readonly #chunks: Uint8Array[] = [];
  readonly #compressing: Promise<void>[] = [];

  constructor(doc: PDFKit.PDFDocument) {
    this.#doc = doc;
    doc.on('data', (chunk: Uint8Array) => this.#chunks.push(chunk));
  }

  /** Has a finished page compressed by other threads, while the next ones are drawn. */
  closePage(): void {
    const { content } = this.#doc.page as unknown as { content: PageContent };
    const compress = async () => {
      content.buffer = [await compressed(Buffer.concat(content.buffer), { chunkSize: CHUNK })];
      content.compress = false;
    };
    this.#compressing.push(compress());
  }

  /** The whole file, in memory of its own. */
  async finish(): Promise<Uint8Array> {
    await Promise.all(this.#compressing);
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
