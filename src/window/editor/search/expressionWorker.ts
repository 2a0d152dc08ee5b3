import { type BlockMatch, matchesIn, type SearchOptions, searchPattern } from './pattern.ts';

/** Runs an expression over the text of many blocks, out of the writer's way: one that never ends is ended from outside. */

export interface ExpressionRequest {
  id: number;
  query: string;
  options: SearchOptions;
  blocks: readonly string[];
}

export interface ExpressionAnswer {
  id: number;
  matches: BlockMatch[][];
}

self.onmessage = ({ data }: MessageEvent<ExpressionRequest>) => {
  const pattern = searchPattern(data.query, data.options);
  const matches = data.blocks.map((text) => (pattern ? matchesIn(text, pattern) : []));
  self.postMessage({ id: data.id, matches } satisfies ExpressionAnswer);
};
