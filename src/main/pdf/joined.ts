/** Several arrays of bytes in one piece of memory, which another thread can be given without copying it. */
export interface Joined {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** Where each of them ends. */
  readonly ends: readonly number[];
}

export function join(arrays: readonly Uint8Array[]): Joined {
  const bytes = new Uint8Array(arrays.reduce((size, { length }) => size + length, 0));
  const ends: number[] = [];
  let at = 0;
  for (const array of arrays) {
    bytes.set(array, at);
    at += array.length;
    ends.push(at);
  }
  return { bytes, ends };
}

export const split = ({ bytes, ends }: Joined): Uint8Array[] =>
  ends.map((end, at) => bytes.subarray(ends[at - 1] ?? 0, end));
