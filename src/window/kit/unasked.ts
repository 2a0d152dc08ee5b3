import { useEffect, useState } from 'react';
import { isModalOpen, onModalChange } from './modals.ts';

/** Whoever has pressed no key and no button for so long is not in the middle of a sentence. */
const REST_MS = 3000;
/** What was let in shows itself at once, or not at all. */
const SHOW_MS = 500;

/** Those who wait, in the order in which they asked. */
const waiting = new Set<() => void>();
let lastInput = performance.now();
let timer: ReturnType<typeof setTimeout> | undefined;

for (const event of ['keydown', 'pointerdown', 'input'])
  window.addEventListener(
    event,
    () => {
      lastInput = performance.now();
    },
    { capture: true, passive: true },
  );
onModalChange(() => look());

/** Lets the first one in when no dialog is open and the writer rests; the next one comes when that has closed. */
function look(): void {
  clearTimeout(timer);
  const [first] = waiting;
  if (!first || isModalOpen()) return;
  const rest = REST_MS - (performance.now() - lastInput);
  if (rest > 0) {
    timer = setTimeout(look, rest);
    return;
  }
  waiting.delete(first);
  first();
  timer = setTimeout(look, SHOW_MS);
}

/**
 * The one gate for dialogs that open by themselves. Calls `open` once no other dialog is open and the writer rests.
 * Answers how to stop waiting. Their `Modal` is marked `unasked`.
 */
export function whenAtRest(open: () => void): () => void {
  const entry = () => open();
  waiting.add(entry);
  look();
  return () => void waiting.delete(entry);
}

/** Settles once no dialog is open and the writer rests. */
export const atRest = (): Promise<void> => new Promise((done) => void whenAtRest(done));

/** Whether a dialog that wants to open by itself may show. Once it may, it does so until it no longer wants to. */
export function useUnasked(wants: boolean): boolean {
  const [isLetIn, setLetIn] = useState(false);
  useEffect(() => {
    if (!wants) return;
    const stop = whenAtRest(() => setLetIn(true));
    return () => {
      stop();
      setLetIn(false);
    };
  }, [wants]);
  return wants && isLetIn;
}
