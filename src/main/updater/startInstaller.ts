import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { isInstalled } from '../app/build.ts';
import type { Program } from '../app/program.ts';
import { LibraryError } from '../libraryError.ts';

/**
 * Starts an installer, which waits for the end of this program and starts the new version, and then has the window close.
 * Its page has saved everything before it asked for this.
 */
export async function startInstaller({ closing, window }: Pick<Program, 'closing' | 'window'>, installer: string) {
  if (!isInstalled || process.platform !== 'win32')
    throw new LibraryError('NOT_INSTALLED', 'Only an installed copy of Marrowleaf can update itself.');
  const child = spawn(installer, ['/S', '/RESTART'], { detached: true, stdio: 'ignore' });
  await once(child, 'spawn'); // or fails
  child.unref();
  setImmediate(() => {
    closing?.letGo();
    void window?.askToClose().catch(() => {});
  });
}
