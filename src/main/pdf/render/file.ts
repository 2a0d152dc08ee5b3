import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { joined, type Pages, parts } from './pages.ts';

/** What the PDF writer has gathered of a page's content. */
interface PageContent {
  buffer: Uint8Array[];
  compress: boolean;
}

/** So many pages are compressed at a time: to hand over each by itself would cost half of what it saves. */
const BATCH = 20;

/** Gathers the file that a document with buffered pages becomes. */
export class PdfFile {
  readonly #doc: PDFKit.PDFDocument;
  readonly #chunks: Uint8Array[] = [];
  /** The finished pages that are not compressed yet: those that wait here, and the batches in the other thread. */
  #waiting: PageContent[] = [];
  readonly #away: PageContent[][] = [];
  readonly #compressor = new Worker(new URL('./compressor.ts', import.meta.url));

  constructor(doc: PDFKit.PDFDocument) {
    this.#doc = doc;
    doc.on('data', (chunk: Uint8Array) => this.#chunks.push(chunk));
    this.#compressor.on('message', (pages: Pages) => {
      const contents = this.#away.shift()!;
      for (const [at, page] of parts(pages).entries()) {
        contents[at]!.buffer = [page];
        contents[at]!.compress = false;
      }
    });
    // A build that fails leaves it behind, and must not be kept alive by it.
    this.#compressor.unref();
  }

  /** Has finished pages compressed in another thread, while the next ones are drawn. */
  closePage(): void {
    const { content } = this.#doc.page as unknown as { content: PageContent };
    this.#waiting.push(content);
    if (this.#waiting.length === BATCH) this.#compress();
  }

  #compress(): void {
    const pages = joined(this.#waiting.map(({ buffer }) => joined(buffer).bytes));
    this.#compressor.postMessage(pages, [pages.bytes.buffer]);
    this.#away.push(this.#waiting);
    this.#waiting = [];
  }

  /** The whole file, in memory of its own. */
  async finish(): Promise<Uint8Array> {
    if (this.#waiting.length > 0) this.#compress();
    this.#compressor.ref();
    while (this.#away.length > 0) await once(this.#compressor, 'message');
    void this.#compressor.terminate();

    const end = once(this.#doc, 'end');
    this.#doc.end();
    await end;
    return joined(this.#chunks).bytes;
  }
}
