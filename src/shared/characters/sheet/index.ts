export { groupCast } from './groups.ts';
export { readSheet, type SheetOptions, type SheetReading } from './read.ts';
export { writeSheet } from './write.ts';
