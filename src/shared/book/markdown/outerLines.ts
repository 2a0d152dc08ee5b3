import { parse } from './parser.ts';

/**
 * The first lines of a chapter's own blocks. An indented line that is not among them belongs to a note or a list item:
 * changed into another kind of block, it could tear that apart.
 */
export const outerLines = (source: string): Set<number> =>
  new Set(parse(source).flatMap(({ level, map }) => (map && level === 0 ? [map[0]] : [])));
