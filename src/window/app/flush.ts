type FlushCallback = () => Promise<unknown>;

/** In the order of registration; an entry of its own for each, so that a remover takes out exactly its own. */
const callbacks = new Set<{ flush: FlushCallback }>();
const saves = new Set<Promise<unknown>>();

/**
 * Has `callback` save what a screen still holds before the window closes or the screen is left. It must be safe to call
 * while an earlier call is still going. Answers its remover.
 */
export function registerFlush(callback: FlushCallback): () => void {
  const entry = { flush: callback };
  callbacks.add(entry);
  return () => void callbacks.delete(entry);
}

/** Has `flushAll` wait for a save under way; answers that very save. */
export function trackSave<Save extends Promise<unknown>>(save: Save): Save {
  saves.add(save);
  const settled = () => void saves.delete(save);
  save.then(settled, settled);
  return save;
}

/** Saves everything that is not saved yet. Never fails: a failed save is reported by the screen that owns it. */
export async function flushAll(): Promise<void> {
  (document.activeElement as HTMLElement | null)?.blur(); // fields save what they hold when they lose the focus
  for (const { flush } of [...callbacks]) {
    try {
      await flush();
    } catch (error) {
      console.error('flush failed', error);
    }
  }
  await Promise.allSettled([...saves]);
}
