/** The rows in which books stand, by their upper edge. */
export const CLOUD_ROW = 32;
export const SHELF_ROW = 122;

/** The middle of a column in a row of so many. */
export const columnAt = (column: number, columns: number): number => 200 + (column - (columns - 1) / 2) * 40;
