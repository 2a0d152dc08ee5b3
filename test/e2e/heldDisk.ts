import { existsSync } from 'node:fs';
import fs from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

// Loaded before the program: its disk takes nothing in while there is a file "held" in the documents folder.
const held = join(process.env.TALLOWMARK_DOCUMENTS!, 'held');
const { writeFile } = fs;
fs.writeFile = async (file, ...content) => {
  while (existsSync(held)) await sleep(20);
  return writeFile(file, ...content);
};
syncBuiltinESMExports();
