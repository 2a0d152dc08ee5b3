import { type SpellingJobs, spellingJobs } from './jobs.ts';

/** The thread that has the dictionaries: building one stops it for up to half a second. */

export interface ToThread {
  id: number;
  kind: keyof SpellingJobs;
  args: unknown[];
}

export type FromThread = { id: number } & ({ result: unknown } | { failure: string });

const jobs = spellingJobs() as unknown as Record<string, (...args: unknown[]) => unknown>;

self.onmessage = ({ data: { id, kind, args } }: MessageEvent<ToThread>) => {
  let answer: FromThread;
  try {
    answer = { id, result: jobs[kind]!(...args) };
  } catch (error) {
    answer = { id, failure: error instanceof Error ? error.message : String(error) };
  }
  self.postMessage(answer);
};
