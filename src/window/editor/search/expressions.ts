import { JobThread } from '../../kit/jobThread.ts';
import type { ExpressionJobs } from './expressionWorker.ts';
import { type BlockMatch, matchesIn, type SearchOptions, searchPattern } from './pattern.ts';

/** One chapter may take an expression so long. */
const LIMIT_MS = 2000;
const ENDLESS = 'That regular expression takes too long on this text. Make it simpler, then search again.';

/** One for the whole window: it costs a few megabytes, and a search is rarely alone. */
let thread: JobThread<ExpressionJobs> | undefined;

function newThread(): JobThread<ExpressionJobs> {
  const worker = new Worker(new URL('./expressionWorker.ts', import.meta.url), { type: 'module' });
  const onEnd = () => {
    thread = undefined;
  };
  return new JobThread(worker, { onEnd, fault: 'The search has ended.' });
}

/**
 * The matches in the text of each block; the caller sends a chapter at a time. Plain words are found at once, expressions
 * on a thread that can be ended.
 */
export async function findMatches(
  blocks: readonly string[],
  query: string,
  options: SearchOptions,
): Promise<BlockMatch[][]> {
  const pattern = searchPattern(query, options);
  if (!pattern) return blocks.map(() => []);
  if (!options.regex) return blocks.map((text) => matchesIn(text, pattern));
  thread ??= newThread();
  const timer = setTimeout((asked) => asked.end(new Error(ENDLESS)), LIMIT_MS, thread);
  return thread.ask('find', blocks, query, options).finally(() => clearTimeout(timer));
}
