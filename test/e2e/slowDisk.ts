import fs from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { setTimeout as sleep } from 'node:timers/promises';

// Loaded before the program: a disk that takes six seconds to put a chapter in its place.
const { rename } = fs;
fs.rename = async (from, to) => {
  if (String(to).endsWith('.md') && String(to).includes('chapters')) await sleep(6000);
  return rename(from, to);
};
syncBuiltinESMExports();
