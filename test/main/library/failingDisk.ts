import fs from 'node:fs';
import { registerHooks, syncBuiltinESMExports } from 'node:module';
import { sep } from 'node:path';

/**
 * A disk on which one call fails. Import it before the modules that are tested: they then get these functions in place of
 * Node's own.
 */
export interface Fault {
  /** Which call for something below `root` it is; the first one is 1. */
  place: number;
  /** A network drive can lose its answer: the change is made, and reported as a failure. Only changes count here. */
  isDone: boolean;
  /** What the system says; "EIO" when left out. */
  code?: string;
}

let fault: (Fault & { root: string }) | undefined;
let calls = 0;

/** Does work during which one call fails. Tells how the work ended, and whether there was such a call. */
export async function withFault(root: string, chosen: Fault, work: () => Promise<unknown>) {
  fault = { ...chosen, root: root + sep };
  calls = 0;
  const [outcome] = await Promise.allSettled([work()]);
  fault = undefined;
  return { outcome, hasFailed: calls >= chosen.place };
}

// biome-ignore lint/suspicious/noExplicitAny: it stands for functions of many kinds
type Functions = Record<string, (...args: any[]) => any>;

/** The failure that a call is to end with, if it is the one. */
function failureOf(name: string, paths: unknown[], isChange: boolean): Error | undefined {
  const path = paths.findLast((each) => typeof each === 'string') ?? '';
  if (!fault || !path.startsWith(fault.root) || (fault.isDone && !isChange) || ++calls !== fault.place)
    return undefined;
  const { code = 'EIO' } = fault;
  return Object.assign(new Error(`${code}: i/o error, ${name}`), { code, syscall: name, path });
}

function makeFailing(owner: object, names: string[], { isChange = false, isSync = false } = {}): void {
  const functions = owner as Functions;
  for (const name of names) {
    const real = functions[name]!;
    functions[name] = (...args) => {
      const failure = failureOf(name, args.slice(0, 2), isChange);
      if (!failure) return real(...args);
      const done = fault?.isDone && real(...args);
      if (isSync) throw failure;
      return Promise.resolve(done).then(() => Promise.reject(failure));
    };
  }
}

makeFailing(fs.promises, ['link', 'mkdir', 'rename', 'rmdir'], { isChange: true });
makeFailing(fs.promises, ['cp', 'lstat', 'open', 'readdir', 'rm', 'stat', 'writeFile']);
makeFailing(fs, ['renameSync'], { isChange: true, isSync: true });
makeFailing(fs, ['readFileSync'], { isSync: true });

const { open } = fs as unknown as Functions;
(fs as unknown as Functions).open = (path, ...rest) => {
  const failure = failureOf('open', [path], false);
  if (failure) setImmediate(() => rest.at(-1)(failure));
  else open!(path, ...rest);
};
syncBuiltinESMExports();

// Files change places by calls of the system itself, which cannot fail here: a save goes the way that it goes on Windows.
registerHooks({
  resolve(name, context, next) {
    if (name === 'koffi' && context.parentURL?.endsWith('/fileCalls.ts'))
      throw new Error('There is no such package here');
    return next(name, context);
  },
});
