/** What stands for many measures at once. An empty list gives 0. */

/** The most frequent value, to the nearest half; of two that are as frequent the one met first. */
export function mode(values: readonly number[]): number {
  const counts = new Map<number, number>();
  for (const value of values) {
    const half = Math.round(value * 2) / 2;
    counts.set(half, (counts.get(half) ?? 0) + 1);
  }
  let [found, most] = [0, 0];
  for (const [value, count] of counts) if (count > most) [found, most] = [value, count];
  return found;
}

const ascending = (values: readonly number[]): number[] => values.toSorted((a, b) => a - b);

export const median = (values: readonly number[]): number => ascending(values)[Math.floor(values.length / 2)] ?? 0;

/** The value below which this share of all lies. */
export const pct = (values: readonly number[], share: number): number =>
  ascending(values)[Math.floor(share * (values.length - 1))] ?? 0;
