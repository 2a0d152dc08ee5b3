import { Extension } from '@tiptap/core';
import type { ChapterTool } from '../chapterTools.ts';
import { ChapterSearch } from './chapterSearch.ts';
import { searchHighlights } from './searchLayer.ts';

/** Find and replace. Its state goes along with the open book. */
export const searchTool: ChapterTool<ChapterSearch> = {
  open: (chapter) => new ChapterSearch(chapter),
  extensions: (search) => [
    searchHighlights,
    Extension.create({
      name: 'searchKeys',
      addKeyboardShortcuts: () => ({
        'Mod-f': () => search().openBar('find'),
        'Mod-h': () => search().openBar('replace'),
      }),
    }),
  ],
};
