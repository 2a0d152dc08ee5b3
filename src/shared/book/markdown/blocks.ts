import type { Block, Figure, ListPlace } from '../types.ts';
import { figureIn, figureOf } from './bookBlocks.ts';
import { parse } from './parser.ts';
import { type ReadOptions, tokensToRuns } from './runs.ts';

const BREAK_BLOCKS = { hr: 'hr', page_break: 'pagebreak', blank_line: 'blank' } as const;

const figureBlock = (figure: Figure): Block => ({ type: 'figure', quote: false, runs: [], figure });

/** Chapter text as its flat list of blocks, in text order. */
export function mdToBlocks(source: string | null | undefined, options: ReadOptions = {}): Block[] {
  const blocks: Block[] = [];
  const lists: Omit<ListPlace, 'depth'>[] = [];
  let quotes = 0;
  let level: number | undefined;
  for (const token of parse(source)) {
    switch (token.type) {
      case 'blockquote_open':
        quotes++;
        break;
      case 'blockquote_close':
        quotes--;
        break;
      case 'bullet_list_open':
        lists.push({ ordered: false, index: 0 });
        break;
      case 'ordered_list_open':
        lists.push({ ordered: true, index: Number(token.attrGet('start') ?? 1) - 1 });
        break;
      case 'bullet_list_close':
      case 'ordered_list_close':
        lists.pop();
        break;
      case 'list_item_open': {
        const { ordered, index } = lists.pop()!;
        lists.push({ ordered, index: index + 1 });
        break;
      }
      case 'heading_open':
        level = Number(token.tag.slice(1));
        break;
      case 'inline': {
        const list = lists.at(-1);
        const children = token.children ?? [];
        const pictures = options.foreign ? children.filter(({ type }) => type === 'image') : [];
        const runs = tokensToRuns(children, options);
        if (runs.length || !pictures.length)
          blocks.push({
            ...(level ? { type: 'h', level } : { type: 'p' }),
            quote: quotes > 0,
            ...(list && { list: { ...list, depth: lists.length } }),
            runs,
          });
        for (const picture of pictures) blocks.push(figureBlock(figureOf(picture)));
        if (list && !level) list.continued = true;
        level = undefined;
        break;
      }
      case 'figure':
        blocks.push(figureBlock(figureIn(token)));
        break;
      case 'hr':
      case 'page_break':
      case 'blank_line':
        blocks.push({ type: BREAK_BLOCKS[token.type], quote: quotes > 0, runs: [] });
    }
  }
  return blocks;
}
