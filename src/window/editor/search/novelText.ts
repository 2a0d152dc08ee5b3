import type { Node as PmNode } from '@tiptap/pm/model';
import { unkeptMarkdown } from '../../../shared/book/markdown/index.ts';
import { allChapters, allParts, computeLabels } from '../../../shared/book/structure/index.ts';
import { textOf } from '../../../shared/book/values.ts';
import type { ipcInvoke } from '../../app/request.ts';
import { markdownToDoc } from '../text/fromMarkdown.ts';
import { blockTextOf, placedBlocks } from '../text/textMap.ts';
import { type OtherTexts, otherTextsIn } from './otherTexts.ts';

/** A chapter as it stands on disk. What is worked out of its text is kept until that changes. */
export class NovelChapter {
  readonly id: string;
  /** As messages and lists name it. */
  readonly name: string;
  readonly md: string;
  #doc: PmNode | undefined;
  #blocks: readonly string[] | undefined;
  #otherTexts: OtherTexts | undefined;
  #isUnkept: boolean | undefined;

  constructor(id: string, name: string, md: string, before?: NovelChapter) {
    this.id = id;
    this.name = name;
    this.md = md;
    if (before?.md !== md) return;
    this.#doc = before.#doc;
    this.#blocks = before.#blocks;
    this.#otherTexts = before.#otherTexts;
    this.#isUnkept = before.#isUnkept;
  }

  get doc(): PmNode {
    this.#doc ??= markdownToDoc(this.md);
    return this.#doc;
  }

  /** The text of each block. */
  get blocks(): readonly string[] {
    this.#blocks ??= blocksOf(this.doc);
    return this.#blocks;
  }

  get otherTexts(): OtherTexts {
    this.#otherTexts ??= otherTextsIn(this.doc);
    return this.#otherTexts;
  }

  /** It has formatting that the editor cannot keep. */
  get isUnkept(): boolean {
    this.#isUnkept ??= unkeptMarkdown(this.md).length > 0;
    return this.#isUnkept;
  }
}

export const blocksOf = (doc: PmNode): string[] => placedBlocks(doc).map(({ node }) => blockTextOf(node).text);

export interface Novel {
  /** In reading order. */
  chapters: readonly NovelChapter[];
  /** The titles of chapters and parts. */
  titles: readonly string[];
  /** The names of chapters that could not be read. */
  unread: readonly string[];
}

/** The whole text of the open book. The window keeps it, and asks only for what has changed. */
export class NovelText {
  readonly #bookId: string;
  readonly #request: typeof ipcInvoke;
  #chapters = new Map<string, NovelChapter>();
  #versions: Record<string, string> = {};

  constructor(bookId: string, request: typeof ipcInvoke) {
    this.#bookId = bookId;
    this.#request = request;
  }

  /** As it stands on disk at this moment. */
  async read(): Promise<Novel> {
    const before = this.#chapters;
    const { manifest, texts, versions, unread } = await this.#request('book:allText', this.#bookId, this.#versions);
    const labels = computeLabels(manifest, manifest);
    const chapters = allChapters(manifest).map(({ chapter: { id, title } }) => {
      const name = labels.get(id)?.heading || textOf(title).trim() || 'Chapter';
      return new NovelChapter(id, name, texts[id] ?? before.get(id)?.md ?? '', before.get(id));
    });
    this.#chapters = new Map(chapters.map((chapter) => [chapter.id, chapter]));
    this.#versions = versions;
    const isUnread = new Set(unread.map(({ id }) => id));
    return {
      titles: [...allParts(manifest), ...allChapters(manifest).map(({ chapter }) => chapter)].map((one) =>
        textOf(one.title),
      ),
      chapters: chapters.filter(({ id }) => !isUnread.has(id)),
      unread: chapters.filter(({ id }) => isUnread.has(id)).map(({ name }) => name),
    };
  }
}
