/** Something of the writer's that could not be saved where it belongs. */
export interface Unsaved {
  /** What it is, as notices name it: "Chapter 3", "the title of Chapter 3". */
  what: string;
  /** The copy made of it: in the book's folder, or with its full path elsewhere. Without one, only this window has it. */
  keptAt?: string | undefined;
}

/** Answers what it could not save, or nothing. */
type FlushCallback = () => Promise<readonly Unsaved[] | undefined>;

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

/**
 * Saves everything that is not saved yet, and answers what could not be saved and where it is kept. Never fails; the
 * screen that owns a failed save tells the writer of it. Go by the answer before anything that reads the books from disk,
 * or that takes the window away.
 */
export async function flushAll(): Promise<Unsaved[]> {
  (document.activeElement as HTMLElement | null)?.blur(); // fields save what they hold when they lose the focus
  const unsaved: Unsaved[] = [];
  for (const { flush } of [...callbacks]) {
    try {
      unsaved.push(...((await flush()) ?? []));
    } catch (error) {
      console.error('flush failed', error);
      unsaved.push({ what: 'what you changed last' });
    }
  }
  await Promise.allSettled([...saves]);
  return unsaved;
}
