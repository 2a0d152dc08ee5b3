const partsOf = (version: string): number[] => version.split('.', 3).map((part) => Number(part) || 0);

/** Whether a version is newer than another, by its first three numbers. */
export function verGt(a: string, b: string): boolean {
  const [left, right] = [partsOf(a), partsOf(b)];
  const at = [0, 1, 2].find((place) => (left[place] ?? 0) !== (right[place] ?? 0));
  return at !== undefined && (left[at] ?? 0) > (right[at] ?? 0);
}
