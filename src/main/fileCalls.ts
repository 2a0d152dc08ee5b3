import { closeSync, openSync } from 'node:fs';
import { toNamespacedPath } from 'node:path';

/** What a system can do with files, and Node has no function for. */
export interface FileCalls {
  /** Lets two files change names in one step. False when they stay as they are, as on a drive that cannot do it. */
  exchange(one: string, other: string): boolean;
  /** Whether a program has a file open to write to it. False, too, where that cannot be told. */
  isOpenForWriting(file: string): boolean;
}

let calls: Promise<FileCalls | null> | undefined;

/** Null on a system without them. The first use loads them, which takes some milliseconds. */
export function fileCalls(): Promise<FileCalls | null> {
  calls ??= load().catch(() => null);
  return calls;
}

const load = async (): Promise<FileCalls | null> =>
  process.platform === 'linux' ? callsOfLinux() : process.platform === 'win32' ? callsOfWindows() : null;

/**
 * Whether a program of this computer has a file open to write to it. Those of other users and of other computers on a
 * shared drive are not seen.
 */
export const isBeingWritten = async (file: string): Promise<boolean> =>
  (await fileCalls())?.isOpenForWriting(file) ?? false;

/** Their numbers in the system's headers. */
const AT_FDCWD = -100;
const RENAME_EXCHANGE = 2;
const F_SETSIG = 10;
const F_SETLEASE = 1024;
const F_RDLCK = 0;
const SIGURG = 23;

async function callsOfLinux(): Promise<FileCalls> {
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

const GENERIC_READ = 0x80000000;
const FILE_SHARE_READ = 1;
const FILE_SHARE_DELETE = 4;
const OPEN_EXISTING = 3;
const ERROR_SHARING_VIOLATION = 32;
const INVALID_HANDLE = -1;

async function callsOfWindows(): Promise<FileCalls> {
  const { default: koffi } = await import('koffi');
  const kernel32 = koffi.load('kernel32.dll');
  const open = kernel32.func(
    'int64 CreateFileW(str16 file, uint32 access, uint32 sharing, void *security, uint32 how, uint32 flags, void *template)',
  );
  const close = kernel32.func('int32 CloseHandle(int64 handle)');
  const lastError = kernel32.func('uint32 GetLastError()');
  return {
    exchange: () => false,
    isOpenForWriting(file) {
      // Who shares a file with readers alone gets it only while nobody has it open to write to it.
      const sharing = FILE_SHARE_READ | FILE_SHARE_DELETE;
      const handle = open(toNamespacedPath(file), GENERIC_READ, sharing, null, OPEN_EXISTING, 0, null);
      if (Number(handle) === INVALID_HANDLE) return lastError() === ERROR_SHARING_VIOLATION;
      close(handle);
      return false;
    },
  };
}
