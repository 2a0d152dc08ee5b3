import { closeSync, openSync } from 'node:fs';

/** What Linux can do with files, and Node has no function for. */
export interface FileCalls {
  /** Lets two files change names in one step. False when they stay as they are, as on a drive that cannot do it. */
  exchange(one: string, other: string): boolean;
  /** Whether a program has a file open to write to it. False, too, where that cannot be told. */
  isOpenForWriting(file: string): boolean;
}

let calls: Promise<FileCalls | null> | undefined;

/** Null on a system without them. The first use loads them, which takes some milliseconds. */
export function fileCalls(): Promise<FileCalls | null> {
  calls ??= process.platform === 'linux' ? load().catch(() => null) : Promise.resolve(null);
  return calls;
}

/** Their numbers in the system's headers. */
const AT_FDCWD = -100;
const RENAME_EXCHANGE = 2;
const F_SETSIG = 10;
const F_SETLEASE = 1024;
const F_RDLCK = 0;
const SIGURG = 23;

async function load(): Promise<FileCalls> {
  const { default: koffi } = await import('koffi');
  const system = koffi.load(null);
  const renameat2 = system.func('int renameat2(int, const char *, int, const char *, unsigned int)');
  const fcntl = system.func('int fcntl(int, int, ...)');

  /** The system grants a reader's lease of a file only while nobody has it open to write to it. */
  const isLeaseRefused = (descriptor: number) => {
    // Whoever opens the file during the lease is announced by a signal. The usual one would end the program.
    const isHarmless = fcntl(descriptor, F_SETSIG, 'int', SIGURG) === 0;
    const isRefused = isHarmless && fcntl(descriptor, F_SETLEASE, 'int', F_RDLCK) !== 0;
    return isRefused && koffi.errno() === koffi.os.errno.EAGAIN;
  };
  return {
    exchange: (one, other) => renameat2(AT_FDCWD, one, AT_FDCWD, other, RENAME_EXCHANGE) === 0,
    isOpenForWriting(file) {
      let descriptor: number | undefined;
      try {
        descriptor = openSync(file, 'r');
        return isLeaseRefused(descriptor);
      } catch {
        return false;
      } finally {
        if (descriptor !== undefined) closeSync(descriptor);
      }
    },
  };
}
