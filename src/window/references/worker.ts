import { type Jobs, jobs } from './jobs.ts';

/** The thread that formats the window's citations. */

export interface ToThread {
  kind: keyof Jobs;
  args: unknown[];
}

export type FromThread = { result: unknown } | { failure: string };

const work = jobs() as unknown as Record<string, (...args: unknown[]) => unknown>;

self.onmessage = ({ data: { kind, args } }: MessageEvent<ToThread>) => {
  let answer: FromThread;
  try {
    answer = { result: work[kind]!(...args) };
  } catch (error) {
    answer = { failure: error instanceof Error ? error.message : String(error) };
  }
  self.postMessage(answer);
};
