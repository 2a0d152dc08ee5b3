import type { CloudStatus } from '../../../shared/cloud/types.ts';
import { sentenceOf } from '../../fileRefusal.ts';
import { requireShelf } from '../../library/shelfFolder.ts';
import { codeOf, messageOf } from '../../libraryError.ts';
import type { Engine, Phase } from '../engine.ts';
import { endGauge } from './gauge.ts';
import { runSync } from './runSync.ts';

export interface SyncOptions {
  /** A book's id or "series:<id>"; everything when left out. */
  only?: string;
  /** Only what changed here goes up. */
  exit?: boolean;
}

/** What a failure that ended a pass makes of cloud sync. */
const PHASES: Record<string, Phase> = {
  SIGNED_OUT: 'signedOut',
  OFFLINE: 'offline',
  MISSING: 'missing',
};

/**
 * Runs a pass, one at a time. What is asked for during one is done once after it, however often it was asked for. Gives
 * the status after it; a failure shows there alone.
 */
export function sync(engine: Engine, options: SyncOptions = {}): Promise<CloudStatus> {
  if (!engine.isReady) return Promise.resolve(engine.status());
  const { running, waiting } = engine;
  if (!running) {
    const pass = runPass(engine, options);
    engine.running = pass;
    return pass.then(() => engine.status());
  }
  const key = `${options.only ?? '*'}|${options.exit ? 'upload' : 'sync'}`;
  const next =
    waiting.get(key) ??
    running.then(() => {
      waiting.delete(key);
      return sync(engine, options);
    });
  waiting.set(key, next);
  return next;
}

/** A pass from its first request to the phase that it leaves behind. It never fails. */
async function runPass(engine: Engine, options: SyncOptions): Promise<void> {
  const kind = options.only !== undefined ? 'one book' : options.exit ? 'on exit' : 'all';
  const start = performance.now();
  const took = () => `${((performance.now() - start) / 1000).toFixed(1)} s`;
  const end = (phase: Phase, error = '') => {
    engine.running = undefined;
    endGauge(engine);
    engine.setPhase(phase, error);
  };
  try {
    // While its drive is away, every book would come down into an empty place.
    if (!(await engine.deps.library.isReachable())) return end(engine.phase, engine.lastError);
    engine.setPhase('syncing');
    const problem = await runSync(engine, options);
    if (problem) await requireShelf(engine.deps.library); // nothing else is wrong with a book whose bookshelf has gone
    engine.log(`sync (${kind}): done in ${took()}${problem && `, with a problem: ${problem}`}`);
    end('ok', problem);
  } catch (error) {
    const [code, message] = [codeOf(error), messageOf(error)];
    engine.log(`sync (${kind}): stopped after ${took()}: ${code || 'error'}: ${message}`);
    if (engine.isLoaded) await engine.save().catch(() => {});
    if (code === 'PAUSED') end('ok');
    else end(PHASES[code] ?? 'error', sentenceOf(error));
  }
}
