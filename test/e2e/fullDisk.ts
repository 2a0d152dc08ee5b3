import { existsSync } from 'node:fs';
import fs from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';

// Loaded before the program: its disk is full while there is a file "full" in the documents folder.
const full = join(process.env.TALLOWMARK_DOCUMENTS!, 'full');
const { writeFile } = fs;
fs.writeFile = async (file, ...content) => {
  if (existsSync(full))
    throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC', syscall: 'write' });
  return writeFile(file, ...content);
};
syncBuiltinESMExports();
