import { chmodSync, copyFileSync, cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { APP_NAME } from '../../src/shared/brand.ts';
import { gatherLicences } from './licences.ts';
import { installPackages, type Platform } from './packages.ts';
import { ADDRESSES, type BuildValues } from './values.ts';
import { installerPicture, windowsIcon, windowsProgram } from './windowsProgram.ts';

export interface PackOptions {
  platform: Platform;
  /** Where the packed program goes. What lies there is deleted. */
  folder: string;
  values: BuildValues;
  version: string;
  /** Another Node than the project's own, by the path of its program. */
  node?: string | undefined;
}

/** Our own code: the main process as it is, and the pages as they were built. */
const SOURCES = ['src/main', 'src/shared', 'src/shell', 'build/window', 'build/preview', 'build/splash', 'build/csl'];

/**
 * Packs everything that an installed copy consists of: Node under the program's own name, the program's code in the folder
 * `program`, and `start.mjs`, which is given to the one and starts the other.
 */
export async function packProgram({ platform, folder, values, version, node }: PackOptions): Promise<void> {
  rmSync(folder, { recursive: true, force: true });
  const program = join(folder, 'program');
  mkdirSync(program, { recursive: true });
  for (const source of SOURCES) cpSync(source, join(program, source), { recursive: true });
  const { addresses, ...others } = values;
  const described = { name: APP_NAME.toLowerCase(), version, private: true, type: 'module', ...others };
  writeFileSync(join(program, 'package.json'), `${JSON.stringify(described, null, 2)}\n`);
  writeFileSync(join(program, ADDRESSES), JSON.stringify(addresses));
  const own = installPackages(program, platform);
  gatherLicences(program);

  if (platform === 'win32') {
    const icon = await windowsIcon();
    writeFileSync(`${folder}.ico`, icon);
    writeFileSync(`${folder}.bmp`, await installerPicture());
    writeFileSync(join(folder, `${APP_NAME}.exe`), await windowsProgram(readFileSync(node ?? own), icon, version));
  } else {
    copyFileSync(node ?? own, join(folder, APP_NAME));
    chmodSync(join(folder, APP_NAME), 0o755);
  }
  rmSync(`${program}.packages`, { recursive: true });
  writeFileSync(join(folder, 'start.mjs'), "import './program/src/main/installed.ts';\n");
}
