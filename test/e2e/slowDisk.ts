import fs from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { setTimeout as sleep } from 'node:timers/promises';

// Loaded before the program: a disk that takes six seconds to take in a chapter.
const { writeFile } = fs;
fs.writeFile = async (file, ...content) => {
  if (/chapters.*\.tmp$/.test(String(file))) await sleep(6000);
  return writeFile(file, ...content);
};
syncBuiltinESMExports();
