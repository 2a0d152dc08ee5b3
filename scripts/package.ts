import { readFileSync } from 'node:fs';
import packageJson from '../package.json' with { type: 'json' };
import { APP_NAME } from '../src/shared/brand.ts';
import { build } from './build.ts';
import { makeInstaller, sizeOf } from './packing/installer.ts';
import { type BuildValues, packProgram } from './packing/program.ts';

// npm run package [-- VALUES.json]: the installer for Windows, and the same program for Linux as a folder, which the tests
// can run on. The file holds the values that are the maker's own; without it a copy has neither updates nor cloud sync.
const NONE: BuildValues = {
  updateBuckets: { eu: '', us: '' },
  updatePublisher: '',
  googleClient: { id: '', secret: '' },
};
const [file] = process.argv.slice(2);
const values: BuildValues = file ? JSON.parse(readFileSync(file, 'utf8')) : NONE;
const shapeOf = (value: unknown): unknown =>
  typeof value === 'object' && value
    ? Object.entries(value)
        .map(([key, inner]) => [key, shapeOf(inner)])
        .sort()
    : typeof value;
if (JSON.stringify(shapeOf(values)) !== JSON.stringify(shapeOf(NONE))) {
  console.error(`${file} has to hold exactly these values, as texts:\n${JSON.stringify(NONE, null, 2)}`);
  process.exit(1);
}

const { version } = packageJson;
const FOLDER = 'build/packed';
build();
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
