/** A day as the clock of this computer has it: "2026-12-24". */
export const dayStamp = (date: Date): string =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0')).join('-');
