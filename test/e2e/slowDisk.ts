import fs from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { setTimeout as sleep } from 'node:timers/promises';

// Loaded before the program: a disk that takes six seconds to take in a chapter, or as long as it is told for other files.
const { SLOW_FILES = 'chapters', SLOW_MS = '6000' } = process.env;
const slow = new RegExp(`(${SLOW_FILES}).*\\.tmp$`);
const { writeFile } = fs;
fs.writeFile = async (file, ...content) => {
  if (slow.test(String(file))) await sleep(Number(SLOW_MS));
  return writeFile(file, ...content);
};
syncBuiltinESMExports();
