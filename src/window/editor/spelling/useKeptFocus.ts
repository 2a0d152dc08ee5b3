import {
  type FocusEvent,
  type KeyboardEvent,
  type Ref,
  useEffect,
  useLayoutEffect,
  useRef,
  useSyncExternalStore,
} from 'react';
import type { OpenSpelling } from './spellingTool.ts';

/**
 * Who works in the tab with the keyboard stays there, though what they press goes away with each answer: a key that came
 * to nobody would be one for the text. The properties are for the element around all of it.
 */
export function useKeptFocus(spelling: OpenSpelling) {
  const tab = useRef<HTMLElement>(null);
  const isByKeys = useRef(false);
  const called = useSyncExternalStore(spelling.subscribe, () => spelling.getView().called);
  useSyncExternalStore(spelling.check.subscribe, spelling.check.getView); // each answer may take something away

  const takeFocus = () => {
    const control = tab.current?.querySelector<HTMLElement>('[data-first]');
    if (!control) tab.current?.setAttribute('tabindex', '-1'); // it keeps the focus until there is one
    (control ?? tab.current)?.focus();
  };
  useEffect(() => {
    if (called && spelling.takesFocus()) takeFocus();
  }, [spelling, called]);
  useLayoutEffect(() => {
    const isLost = isByKeys.current && document.activeElement === document.body;
    if (isLost || document.activeElement === tab.current) takeFocus();
  });

  return {
    ref: tab as Ref<HTMLElement>,
    onKeyDown(event: KeyboardEvent) {
      isByKeys.current = event.key !== 'Escape';
      if (event.key === 'Escape') spelling.goToText();
    },
    onBlur({ target }: FocusEvent) {
      if (target.isConnected) isByKeys.current = false;
      if (target === tab.current) tab.current.removeAttribute('tabindex');
    },
  };
}
