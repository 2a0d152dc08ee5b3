import type { ListNode } from '../../../../src/shared/book/markdown/chapter.ts';
import { type ChapterNode, chapterToMd } from '../../../../src/shared/book/markdown/index.ts';
import type { Block, ListPlace } from '../../../../src/shared/book/types.ts';

/**
 * A chapter read and saved again, without an editor: its text from the blocks that `mdToBlocks` gives with `refs`.
 * Blocks do not tell a list of one item from a further paragraph of the item before it.
 */
export const blocksToMd = (blocks: readonly Block[]): string => chapterToMd(inQuotes(blocks.filter(isWritten)));

/** A heading without text goes, and takes its list item along. */
const isWritten = ({ type, runs }: Block): boolean => type !== 'h' || runs.length > 0;

/** Neighbours that answer the same make one group. */
function groups<T>(items: readonly T[], isSame: (item: T, before: T) => boolean): T[][] {
  const found: T[][] = [];
  for (const item of items) {
    const last = found.at(-1);
    if (last && isSame(item, last.at(-1)!)) last.push(item);
    else found.push([item]);
  }
  return found;
}

const inQuotes = (blocks: readonly Block[]): ChapterNode[] =>
  groups(blocks, (block, before) => block.quote === before.quote).flatMap((group): ChapterNode[] =>
    group[0]!.quote ? [{ type: 'quote', blocks: inLists(group, 1) }] : inLists(group, 1),
  );

const depthOf = ({ list }: Block): number => list?.depth ?? 0;

/** Whether a block goes on with the list of the block before it: the same item, the next one, or something inside it. */
function isSameList(block: Block, before: Block, depth: number): boolean {
  if (depthOf(block) < depth || depthOf(before) < depth) return false;
  if (depthOf(block) > depth || depthOf(before) > depth) return true;
  const step = block.list!.index - before.list!.index;
  return block.list!.ordered === before.list!.ordered && (step === 0 || step === 1);
}

function inLists(blocks: readonly Block[], depth: number): ChapterNode[] {
  return groups(blocks, (block, before) => isSameList(block, before, depth)).flatMap((group): ChapterNode[] => {
    if (depthOf(group[0]!) < depth) return group;
    return [listNode(group, depth)];
  });
}

function listNode(blocks: readonly Block[], depth: number): ListNode {
  const items: Block[][] = [[]];
  let own: ListPlace | undefined;
  for (const block of blocks) {
    if (depthOf(block) === depth) {
      if (own && own.index !== block.list!.index) items.push([]);
      own = block.list!;
    }
    items.at(-1)!.push(block);
  }
  return {
    type: 'list',
    ordered: own?.ordered ?? false,
    start: own && own.index - items.length + 1,
    items: items.map((item) => inLists(item, depth + 1)),
  };
}
