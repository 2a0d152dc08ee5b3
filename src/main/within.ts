import { setTimeout as sleep } from 'node:timers/promises';

/** What some work answers; undefined when it takes more than so many milliseconds. It goes on all the same. */
export const within = <Result>(limit: number, work: Promise<Result>): Promise<Result | undefined> =>
  Promise.race([work, sleep(limit, undefined, { ref: false })]);
