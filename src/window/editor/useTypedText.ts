import { useLayoutEffect, useRef, useState } from 'react';

/**
 * The text of a field of one line that is stored while the writer is in it. `committed` holds what was last given to be
 * stored, in the form that `tidy` gives it.
 */
export function useTypedText(stored: string, tidy = (text: string) => text.trim()) {
  const [text, setText] = useState(stored);
  const [given, setGiven] = useState(stored);
  const committed = useRef(stored);
  if (given !== stored) {
    setGiven(stored);
    // The writer may have typed on while it was stored, and be it a blank.
    const typed = tidy(text);
    if (typed === committed.current && typed !== stored) setText(stored);
  }
  useLayoutEffect(() => {
    committed.current = stored;
  }, [stored]);
  return { text, setText, committed };
}
