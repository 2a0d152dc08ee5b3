import { readFileSync } from 'node:fs';
import packageJson from '../package.json' with { type: 'json' };
import { APP_NAME } from '../src/shared/brand.ts';
import { build } from './build.ts';
import { makeInstaller, sizeOf } from './packing/installer.ts';
import { packProgram } from './packing/program.ts';
import { type BuildValues, FOR_TRIES, faultOf } from './packing/values.ts';

// npm run package [-- VALUES.json]: the installer for Windows, and the same program for Linux as a folder, which the tests
// can run on. The file holds the values that are the maker's own.
const [file] = process.argv.slice(2);
const values: BuildValues = file ? JSON.parse(readFileSync(file, 'utf8')) : FOR_TRIES;
const fault = file && faultOf(values);
if (fault) {
  console.error(`${file} ${fault}`);
  process.exit(1);
}
if (!file) console.log('Without a file of values this copy is for tries: its web and e-mail addresses lead nowhere.');

const { version } = packageJson;
const FOLDER = 'build/packed';
build(file ? values.addresses : undefined);
await packProgram({ platform: 'linux', folder: `${FOLDER}/linux`, values, version });
await packProgram({ platform: 'win32', folder: `${FOLDER}/windows`, values, version });
const installer = `${FOLDER}/${APP_NAME} Setup ${version}.exe`;
makeInstaller(`${FOLDER}/windows`, version, installer);

/** What a writer with a slow line and a small disk puts up with, in MB. */
const MOST = { [installer]: 60, [`${FOLDER}/windows`]: 250 };
for (const [path, most] of Object.entries(MOST)) {
  const size = sizeOf(path) / 1e6;
  console.log(`${path}: ${size.toFixed(1)} MB`);
  if (size <= most) continue;
  console.error(`That is too large: ${most} MB are the most.`);
  process.exitCode = 1;
}
