import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { deflateSync } from 'node:zlib';

/** What the PDF writer has gathered of a page's content. */
interface PageContent {
  buffer: Uint8Array[];
  compress: boolean;
}

/** So many pages are compressed at a time: to hand over each by itself would cost half of what it saves. */
const BATCH = 20;

const replace = (content: PageContent, compressed: Uint8Array): void => {
  content.buffer = [compressed];
  content.compress = false;
};

/** Gathers the file that a document with buffered pages becomes. */
export class PdfFile {
  readonly #doc: PDFKit.PDFDocument;
  readonly #chunks: Uint8Array[] = [];
  /** The finished pages that are not compressed yet: those that wait here, and the batches in the other thread. */
  #waiting: PageContent[] = [];
  readonly #away: PageContent[][] = [];
  #compressor: Worker | undefined;

  constructor(doc: PDFKit.PDFDocument) {
    this.#doc = doc;
    doc.on('data', (chunk: Uint8Array) => this.#chunks.push(chunk));
  }

  /** Has finished pages compressed in another thread, while the next ones are drawn. */
  closePage(): void {
    const { content } = this.#doc.page as unknown as { content: PageContent };
    this.#waiting.push(content);
    if (this.#waiting.length < BATCH) return;
    this.#compressor ??= this.#startCompressor();
    this.#compressor.postMessage(this.#waiting.map(({ buffer }) => Buffer.concat(buffer)));
    this.#away.push(this.#waiting);
    this.#waiting = [];
  }

  #startCompressor(): Worker {
    const compressor = new Worker(new URL('./compressor.ts', import.meta.url));
    compressor.on('message', (pages: Uint8Array[]) => {
      for (const [at, content] of this.#away.shift()!.entries()) replace(content, pages[at]!);
    });
    // A build that fails leaves it behind, and must not be kept alive by it.
    compressor.unref();
    return compressor;
  }

  /** The whole file, in memory of its own. */
  async finish(): Promise<Uint8Array> {
    for (const content of this.#waiting) replace(content, deflateSync(Buffer.concat(content.buffer)));
    this.#compressor?.ref();
    while (this.#away.length > 0) await once(this.#compressor!, 'message');
    void this.#compressor?.terminate();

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
