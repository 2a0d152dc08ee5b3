import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type Ref,
  useEffect,
  useLayoutEffect,
  useRef,
  useSyncExternalStore,
} from 'react';
import type { OpenSpelling } from './spellingTool.ts';

/** What begins a check by mouse, or goes on with it. */
const ANSWERS = '.misspelling, [data-first]';

/**
 * Who works in the tab with the keyboard stays there, though what they press goes away with each answer: a key that came
 * to nobody would be one for the text. Who works there with the mouse is asked for a correction, so what they type is one,
 * until the check ends. The properties are for the element around all of it.
 */
export function useKeptFocus(spelling: OpenSpelling) {
  const tab = useRef<HTMLElement>(null);
  const worksBy = useRef<'keys' | 'mouse'>(undefined);
  const called = useSyncExternalStore(spelling.subscribe, () => spelling.getView().called);
  const { status } = useSyncExternalStore(spelling.check.subscribe, spelling.check.getView); // each answer may take something away
  const lastStatus = useRef(status);

  const takeFocus = () => {
    const control = tab.current?.querySelector<HTMLElement>(worksBy.current === 'mouse' ? 'input' : '[data-first]');
    if (!control) tab.current?.setAttribute('tabindex', '-1'); // it keeps the focus until there is one
    (control ?? tab.current)?.focus();
  };
  useEffect(() => {
    if (called && spelling.takesFocus()) takeFocus();
  }, [spelling, called]);
  useLayoutEffect(() => {
    const wasRunning = lastStatus.current === 'running';
    lastStatus.current = status;
    if (worksBy.current === 'mouse') {
      if (status === 'running') takeFocus();
      else if (wasRunning) spelling.goToText();
      return;
    }
    const isLost = worksBy.current === 'keys' && document.activeElement === document.body;
    if (isLost || document.activeElement === tab.current) takeFocus();
  });

  return {
    ref: tab as Ref<HTMLElement>,
    onClick({ target, detail }: MouseEvent) {
      if (detail && (target as Element).closest(ANSWERS)) worksBy.current = 'mouse';
    },
    onKeyDown({ key }: KeyboardEvent) {
      if (key === 'Tab') worksBy.current = 'keys';
      worksBy.current ??= 'keys';
      if (key === 'Escape') spelling.goToText();
    },
    onBlur({ target, relatedTarget }: FocusEvent) {
      const isWithin = worksBy.current === 'mouse' && tab.current?.contains(relatedTarget);
      if (target.isConnected && !isWithin) worksBy.current = undefined;
      if (target === tab.current) tab.current.removeAttribute('tabindex');
    },
  };
}
