import { stat, utimes } from 'node:fs/promises';

/**
 * A record that was made of the chapter files alone stands in for the one that belongs to them. That may still be on its
 * way, and a sync service that finds both takes the newer one. So the file of a stand-in has the oldest time that every
 * disk can store, until the writer changes the record.
 */
export const OLDEST = '1980-01-01T00:00:00.000Z';

const START = Date.parse(OLDEST);
const DAY = 86_400_000;

export const isOfOldest = (file: string): Promise<boolean> =>
  stat(file).then(
    ({ mtimeMs }) => mtimeMs >= START && mtimeMs < START + DAY,
    () => false,
  );

/** The file gets another time of that day with each write: by it, others see that it has changed. */
export async function makeOldest(file: string): Promise<void> {
  const time = new Date(START + (Date.now() % DAY));
  await utimes(file, time, time).catch(() => {}); // a drive that keeps no times
}
