import type { Engine } from './engine.ts';
import { sync } from './pass/sync.ts';

const SYNC_EVERY_MS = 300_000;
const IDLE_SYNC_MS = 60_000;

/** A pass that nobody waits for. Its failure shows in the status. */
export const syncUnasked = (engine: Engine, only?: string): void => void sync(engine, { only }).catch(() => {});

/** Syncs everything again and again. */
export function scheduleFullSyncs(engine: Engine): void {
  clearInterval(engine.timer);
  engine.timer = setInterval(() => syncUnasked(engine), SYNC_EVERY_MS).unref();
}

/** Syncs everything once, after so many milliseconds. */
export function syncLater(engine: Engine, wait: number): void {
  clearTimeout(engine.firstTimer);
  engine.firstTimer = setTimeout(() => syncUnasked(engine), wait).unref();
}

export function stopTimers({ timer, firstTimer, idleTimer }: Engine): void {
  clearInterval(timer);
  clearTimeout(firstTimer);
  clearTimeout(idleTimer);
}

/** Notes that something changed here. It syncs once the writer rests. */
export function markDirty(engine: Engine, key: string): void {
  if (!engine.settings.enabled) return;
  const { size } = engine.dirty;
  if (engine.dirty.add(key || 'library').size > size) engine.tellState();
  clearTimeout(engine.idleTimer);
  const wait = engine.deps.idleSyncMs ?? IDLE_SYNC_MS;
  engine.idleTimer = setTimeout(() => void syncChanged(engine).catch(() => {}), wait).unref();
}

async function syncChanged(engine: Engine): Promise<void> {
  const { dirty } = engine;
  if (!engine.isReady) return;
  if (dirty.has('fonts') || dirty.has('library')) {
    await sync(engine);
    return;
  }
  for (const only of [...dirty]) if (dirty.has(only)) await sync(engine, { only });
}
