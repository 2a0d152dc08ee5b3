export { groupCast, RANK } from './groups.ts';
export { OTHER_SECTION, PERSONALITY_SECTION } from './person.ts';
export { readSheet, type SheetOptions, type SheetPerson, type SheetReading } from './read.ts';
export { type SheetCast, writeSheet } from './write.ts';
