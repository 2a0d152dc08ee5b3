import { answerJobs } from '../../kit/jobThread.ts';
import { type BlockMatch, matchesIn, type SearchOptions, searchPattern } from './pattern.ts';

/** Runs an expression over the text of many blocks, out of the writer's way: one that never ends is ended from outside. */
export interface ExpressionJobs {
  find(blocks: readonly string[], query: string, options: SearchOptions): BlockMatch[][];
}

answerJobs<ExpressionJobs>({
  find(blocks, query, options) {
    const pattern = searchPattern(query, options);
    return blocks.map((text) => (pattern ? matchesIn(text, pattern) : []));
  },
});
