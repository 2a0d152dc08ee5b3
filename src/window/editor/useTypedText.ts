import { useLayoutEffect, useRef, useState } from 'react';

/**
 * The text of a field that is stored when the writer leaves it or saves. `committed` holds what was last given to be
 * stored.
 */
export function useTypedText(stored: string) {
  const [text, setText] = useState(stored);
  const [given, setGiven] = useState(stored);
  const committed = useRef(stored);
  if (given !== stored) {
    setGiven(stored);
    // The writer may have typed on while it was stored, and be it a blank.
    const typed = text.trim();
    if (typed === committed.current && typed !== stored) setText(stored);
  }
  useLayoutEffect(() => {
    committed.current = stored;
  }, [stored]);
  return { text, setText, committed };
}
