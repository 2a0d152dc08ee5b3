import { stat, utimes } from 'node:fs/promises';

/**
 * A record that was made of the chapter files alone stands in for the one that belongs to them. That may still be on its
 * way, and a sync service that finds both takes the newer one. So the file of a stand-in has the oldest time that every
 * disk can store, until the writer changes the record.
 */
export const OLDEST = '1980-01-01T00:00:00.000Z';

const START = Date.parse(OLDEST);
const DAY = 86_400_000;
/** Some disks store no finer times. */
const STEP = 2000;

/** Undefined when there is no file. */
export const timeOf = (file: string): Promise<number | undefined> =>
  stat(file).then(
    ({ mtimeMs }) => mtimeMs,
    () => undefined,
  );

export const isOldest = (time = Number.NaN): boolean => time >= START && time < START + DAY;

/** The file gets another time of that day with each write: by it, others see that it has changed. */
export const makeOldest = (file: string): Promise<void> => setTime(file, START + (Date.now() % DAY));

/**
 * A record that the program has put in order is hardly newer than it was: one that the writer has changed on another
 * computer may be on its way, behind the very chapter that was taken in here.
 */
export const keepTime = (file: string, before: number): Promise<void> =>
  setTime(file, Math.max(before, Math.min(before + STEP, Date.now())));

async function setTime(file: string, time: number): Promise<void> {
  await utimes(file, new Date(time), new Date(time)).catch(() => {}); // a drive that keeps no times
}
