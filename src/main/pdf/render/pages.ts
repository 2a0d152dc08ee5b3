/** The contents of some pages in one piece of memory, which another thread can be given without copying it. */
export interface Pages {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** Where each page ends. */
  readonly ends: readonly number[];
}

/** Puts parts behind each other. */
export function joined(list: readonly Uint8Array[]): Pages {
  const bytes = new Uint8Array(list.reduce((size, { length }) => size + length, 0));
  const ends: number[] = [];
  let at = 0;
  for (const part of list) {
    bytes.set(part, at);
    at += part.length;
    ends.push(at);
  }
  return { bytes, ends };
}

/** Each page by itself. */
export const parts = ({ bytes, ends }: Pages): Uint8Array[] =>
  ends.map((end, at) => bytes.subarray(ends[at - 1] ?? 0, end));
