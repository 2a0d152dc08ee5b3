import type { PdfOptions, PictureResolution } from '../../shared/book/types.ts';
import type { Library } from '../library/index.ts';
import { typeset } from '../pdf/threads/typesetJob.ts';
import { exportReferences } from '../references/exportReferences.ts';

/**
 * How sharp the pictures of books print. The whole book is laid out for it, and on tiny pages that takes long: so while its
 * writer tries one page after another, a new question ends the work on the one before, which is answered with nothing.
 */
export class PictureResolutions {
  readonly #library: Library;
  readonly #underWay = new Map<string, AbortController>();

  constructor(library: Library) {
    this.#library = library;
  }

  /** With the given options, or with those that the book is saved with. */
  async find(id: string, options?: PdfOptions | null): Promise<PictureResolution[]> {
    const question = `${id} ${options ? 'tried' : 'saved'}`;
    this.#underWay.get(question)?.abort();
    const stop = new AbortController();
    this.#underWay.set(question, stop);
    try {
      return await typeset('resolution', this.#job(id, options), { signal: stop.signal });
    } catch (error) {
      if (stop.signal.aborted) return [];
      throw error;
    } finally {
      if (this.#underWay.get(question) === stop) this.#underWay.delete(question);
    }
  }

  async #job(id: string, options?: PdfOptions | null) {
    const { manifest, texts, dir } = await this.#library.loadAllChapters(id);
    const refs = await exportReferences(this.#library, id, manifest, texts);
    return { manifest, texts, options: options ?? manifest.pdf, context: { imageDir: dir, refs } };
  }
}
