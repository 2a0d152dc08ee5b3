import type { AnyExtension, Editor } from '@tiptap/core';
import { detectionTool } from '../ai/detection/detectionTool.ts';
import { rephraseTool } from '../ai/rephrase/rephraseTool.ts';
import { reviewTool } from '../ai/review/reviewTool.ts';
import type { BookSession } from './bookSession.ts';
import { castTool } from './cast/castTool.ts';
import { commentsTool } from './comments/commentsTool.ts';
import { referencesTool } from './references/referencesTool.ts';
import type { TextLayers } from './saving/savingTypes.ts';
import type { KeepingTools } from './saving/unsavedText.ts';
import { searchTool } from './search/searchTool.ts';
import type { ChapterPanel } from './sidePanel/panelState.ts';
import { spellingTool } from './spelling/spellingTool.ts';

/** What a tool works on: the text of one chapter, as long as that is open. */
export interface ToolChapter extends KeepingTools {
  editor: Editor;
  /** The open book, with what outlives a chapter's editor. */
  session: BookSession;
  /** The column beside the page. */
  panel: ChapterPanel;
}

/** A tool at work on one chapter. */
export interface WorkingTool {
  /** What it lays over the text, when that is stored beside it. */
  layers?: TextLayers;
  /** All tools are at work: from now on, what they added to the editor finds them. */
  start?(): void;
  /** The chapter is left; the editor is still there to read. */
  close?(): void;
}

/**
 * Something that works on a chapter's text without being part of it, such as comments or the search. It is made with each
 * editor, and is found by `useChapter().toolOf(it)`. It runs without a screen.
 */
export interface ChapterTool<Working extends WorkingTool = WorkingTool> {
  /** What it adds to the editor: keys, and the plug-ins that hold its marks. */
  extensions?(chapter: () => Working): readonly AnyExtension[];
  open(chapter: ToolChapter): Working;
}

/** The tools that stand, in the order in which their marks lie over the text. */
export const chapterTools: readonly ChapterTool[] = [
  referencesTool,
  detectionTool,
  commentsTool,
  reviewTool,
  searchTool,
  castTool,
  spellingTool,
  rephraseTool,
];

/** The tools at work on one open chapter. */
export class ToolsAtWork {
  readonly #working = new Map<ChapterTool, WorkingTool>();
  readonly #tools: readonly ChapterTool[];

  constructor(tools: readonly ChapterTool[]) {
    this.#tools = tools;
  }

  extensions(): AnyExtension[] {
    return this.#tools.flatMap((tool) => tool.extensions?.(() => this.toolOf(tool)) ?? []);
  }

  open(chapter: ToolChapter): void {
    for (const tool of this.#tools) this.#working.set(tool, tool.open(chapter));
    for (const working of this.#working.values()) working.start?.();
  }

  toolOf<Working extends WorkingTool>(tool: ChapterTool<Working>): Working {
    return this.#working.get(tool) as Working;
  }

  /** What all of them lay over the text, as one. */
  layers(): TextLayers {
    const layers = [...this.#working.values()].flatMap((tool) => tool.layers ?? []);
    return {
      flush: () => Promise.allSettled(layers.map((layer) => layer.flush?.())),
      textSaved: () => {
        for (const layer of layers) layer.textSaved?.();
      },
      store: () => {
        for (const layer of layers) layer.store?.();
      },
      noteBeforeReload() {
        const layOver = layers.map((layer) => layer.noteBeforeReload?.());
        return () => {
          for (const lay of layOver) lay?.();
        };
      },
    };
  }

  close(): void {
    for (const tool of this.#working.values()) tool.close?.();
  }
}
