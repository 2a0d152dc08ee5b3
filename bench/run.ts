import { spawnSync } from 'node:child_process';
import { globSync } from 'node:fs';
import { build } from '../scripts/build.ts';

// Runs every `*.bench.ts`, or those whose path holds one of the given words, one after the other in a process of its own.
const words = process.argv.slice(2);
const files = globSync('bench/**/*.bench.ts')
  .sort()
  .filter((file) => !words.length || words.some((word) => file.includes(word)));
build();
let failed = 0;
for (const file of files) {
  console.log(`\n${file}`);
  const command =
    process.platform === 'linux' && !process.env.DISPLAY ? ['xvfb-run', '-a', process.execPath] : [process.execPath];
  const { status } = spawnSync(command[0]!, [...command.slice(1), file], { stdio: 'inherit' });
  if (status !== 0) failed++;
}
if (!files.length) console.error(`No measurement's path holds ${words.join(' or ')}.`);
process.exitCode = failed || !files.length ? 1 : 0;
