import { type RefObject, useRef } from 'react';

/** What the latest drawing knows, for functions that are made once. */
export function useLatest<Value>(value: Value): Readonly<RefObject<Value>> {
  const latest = useRef(value);
  latest.current = value;
  return latest;
}
