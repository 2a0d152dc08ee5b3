import { useCallback, useEffect, useRef } from 'react';
import { useLatest } from './useLatest.ts';

/**
 * `act`, as long as what asks for it is shown. A dialog that closes itself once an answer has come may be closed by then,
 * and another one open in its place.
 */
export function useWhileShown<Args extends unknown[]>(act: (...args: Args) => void): (...args: Args) => void {
  const latest = useLatest(act);
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return useCallback(
    (...args) => {
      if (isShown.current) latest.current(...args);
    },
    [latest],
  );
}
