import { once } from 'node:events';
import { internals, type PageContent } from '../conformance.ts';
import { assistant } from '../threads/assistant.ts';
import { join, split } from '../threads/joined.ts';

/** So many pages are compressed at a time: to hand over each by itself would cost half of what it saves. */
const BATCH = 20;

/** Gathers the file that a document with buffered pages becomes. */
export class PdfFile {
  readonly #doc: PDFKit.PDFDocument;
  readonly #chunks: Uint8Array[] = [];
  /** The finished pages that are not on their way to be compressed yet. */
  #waiting: PageContent[] = [];
  readonly #compressing: Promise<void>[] = [];

  constructor(doc: PDFKit.PDFDocument) {
    this.#doc = doc;
    doc.on('data', (chunk: Uint8Array) => this.#chunks.push(chunk));
  }

  /** Has finished pages compressed in another thread, while the next ones are drawn. */
  closePage(): void {
    this.#waiting.push(internals(this.#doc).page.content);
    if (this.#waiting.length === BATCH) this.#compressWaiting();
  }

  #compressWaiting(): void {
    if (this.#waiting.length > 0) this.#compressing.push(compress(this.#waiting));
    this.#waiting = [];
  }

  /** The whole file, in memory of its own. */
  async finish(): Promise<Uint8Array> {
    this.#compressWaiting();
    await Promise.all(this.#compressing);
    const end = once(this.#doc, 'end');
    this.#doc.end();
    await end;
    return join([this.#chunks]).bytes;
  }
}

async function compress(contents: readonly PageContent[]): Promise<void> {
  const pages = join(contents.map(({ buffer }) => buffer));
  for (const [at, page] of split(await assistant().compress(pages)).entries()) {
    contents[at]!.buffer = [page];
    contents[at]!.compress = false;
  }
}
