import { applyDetails, type DetailsPatch } from '../../../src/main/library/record/details.ts';
import { normalizeRecord } from '../../../src/shared/book/record.ts';
import type { Manifest } from '../../../src/shared/book/types.ts';
import { IpcError, type ipcInvoke } from '../../../src/window/app/request.ts';

/** A bookshelf with one book, which the main process and other programs change. */
export class Shelf {
  book: Manifest;
  /** The details that saves have sent, each with what the writer started from. */
  readonly sent: [patch: object, base: object][] = [];
  /** Titles that other books have. */
  taken: string[] = [];
  /** A save waits for it. */
  disk: Promise<unknown> | undefined;

  constructor(details: object) {
    this.book = normalizeRecord({ id: 'b1', title: 'Tide', ...details }, { folder: '', now: '', sha1: (text) => text });
  }

  /** What another program does to the book. */
  change(details: object): void {
    this.book = { ...this.book, ...details };
  }

  readonly request = (async (channel: string, ...args: unknown[]) => {
    if (channel === 'book:get') return structuredClone({ manifest: this.book, coverRev: 0 });
    if (channel === 'library:nameStatus') return { activeId: this.taken.includes(String(args[0])) ? 'b2' : null };
    if (channel !== 'book:updateMeta') throw new IpcError({ message: `${channel} is not part of this` });
    const [, patch, { base }] = args as [string, DetailsPatch, { base: object }];
    this.sent.push([patch, base]);
    await this.disk;
    const changed = structuredClone(this.book);
    try {
      applyDetails(changed, patch, base);
    } catch (error) {
      throw new IpcError(error as IpcError);
    }
    this.book = changed;
    return structuredClone(changed);
  }) as typeof ipcInvoke;
}
