import { createRequire, flushCompileCache } from 'node:module';

/**
 * Ends this process whatever hangs in it. An ordinary exit waits for every thread, and one that reads from a dead drive, or
 * from a pipe that nobody writes to, holds it up for ever.
 */
export function endProcess(code = 0): never {
  flushCompileCache();
  process.once('exit', () => endNow(code));
  process.exit(code);
}

function endNow(code: number): void {
  try {
    // Loaded without a thread for files: there may be none left.
    const koffi: typeof import('koffi') = createRequire(import.meta.url)('koffi');
    if (process.platform === 'win32')
      koffi.load('kernel32.dll').func('int32 TerminateProcess(int64 process, uint32 code)')(-1, code);
    else koffi.load(null).func('void _exit(int)')(code);
  } catch {
    process.kill(process.pid, 'SIGKILL');
  }
}
