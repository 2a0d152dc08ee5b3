import { useEffectEvent, useLayoutEffect } from 'react';

interface Entry {
  handler?: (() => void) | undefined;
}

/** Everything that Escape closes, in the order in which it opened. The last one gets the key. */
const stack: Entry[] = [];

/** Lets `handler` take Escape until the returned remover is called. Without a handler the key is swallowed. */
export function pushEscape(handler?: () => void): () => void {
  const entry: Entry = { handler };
  stack.push(entry);
  return () => {
    const at = stack.indexOf(entry);
    if (at >= 0) stack.splice(at, 1);
  };
}

/** While `active`, Escape calls the handler of the latest drawing. */
export function useEscape(active: boolean, handler: () => void): void {
  const latest = useEffectEvent(handler);
  useLayoutEffect(() => (active ? pushEscape(() => latest()) : undefined), [active]);
}

// On the window and before any element, so that no field and no editor sees an Escape that closes something.
window.addEventListener(
  'keydown',
  (event) => {
    const top = stack.at(-1);
    if (event.key !== 'Escape' || event.isComposing || !top) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    top.handler?.();
  },
  true,
);
