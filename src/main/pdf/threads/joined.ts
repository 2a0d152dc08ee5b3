/** The bytes of several things in one piece of memory, which another thread can be given without copying it. */
export interface Joined {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** Where each of them ends. */
  readonly ends: readonly number[];
}

/** Joins things whose bytes may come in parts. */
export function join(things: readonly (readonly Uint8Array[])[]): Joined {
  const size = things.reduce((sum, parts) => parts.reduce((all, { length }) => all + length, sum), 0);
  const bytes = new Uint8Array(size);
  let at = 0;
  const ends = things.map((parts) => {
    for (const part of parts) {
      bytes.set(part, at);
      at += part.length;
    }
    return at;
  });
  return { bytes, ends };
}

export const split = ({ bytes, ends }: Joined): Uint8Array[] =>
  ends.map((end, at) => bytes.subarray(ends[at - 1] ?? 0, end));
