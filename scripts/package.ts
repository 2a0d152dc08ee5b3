import { readFileSync } from 'node:fs';
import packageJson from '../package.json' with { type: 'json' };
import { APP_NAME } from '../src/shared/brand.ts';
import { build } from './build.ts';
import { makeInstaller } from './packing/installer.ts';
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
const size = makeInstaller(`${FOLDER}/windows`, version, installer);
console.log(`${installer}: ${(size / 1e6).toFixed(1)} MB`);
