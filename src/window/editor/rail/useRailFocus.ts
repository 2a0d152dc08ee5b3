import { type KeyboardEvent, type RefObject, type SyntheticEvent, useCallback, useLayoutEffect, useRef } from 'react';
import { chapterAt, currentButton, isOnScreen, placeOf, railKeyDown, setTabStop } from './railKeys.ts';

interface Parts {
  toggle: RefObject<HTMLElement | null>;
  body: RefObject<HTMLElement | null>;
}

/** Makes the rail one stop of Tab, walked through with the arrow keys. Answers what its body listens with. */
export function useRailFocus({ toggle, body }: Parts, chapterId: string | undefined) {
  const stop = useRef<Element>(null);
  const place = useRef(0);
  const keyboardPick = useRef<string>(undefined);

  useLayoutEffect(() => {
    if (!body.current) return;
    const old = stop.current;
    if (!body.current.contains(old)) stop.current = currentButton(body.current);
    setTabStop(body.current, stop.current);
    // Its line has gone, and the focus with it: whoever deletes with the keyboard goes on at a chapter near it.
    if (old && old !== stop.current && document.activeElement === document.body)
      chapterAt(place.current, body.current)?.focus({ preventScroll: true });
  });

  useLayoutEffect(() => {
    if (!chapterId || keyboardPick.current !== chapterId) return;
    keyboardPick.current = undefined;
    // The chapters may have folded with the focus in them: whoever picks with the keyboard stays here.
    const focused = document.activeElement;
    if (focused && focused !== document.body && isOnScreen(focused)) return;
    const goal = toggle.current && isOnScreen(toggle.current) ? toggle.current : stop.current;
    if (goal instanceof HTMLElement) goal.focus({ preventScroll: true });
  }, [chapterId, toggle]);

  const remember = ({ target, currentTarget }: SyntheticEvent<HTMLElement>) => {
    const button = target instanceof Element && target.closest('button');
    if (!button || !currentTarget.contains(button)) return; // a menu of the rail
    stop.current = button;
    place.current = placeOf(button, currentTarget);
    setTabStop(currentTarget, button);
  };

  return {
    noteKeyboardPick: useCallback((id: string) => {
      keyboardPick.current = id;
    }, []),
    onFocus: remember,
    onClick: remember, // which gives no focus to whoever is in the text
    onKeyDown: ({ nativeEvent, currentTarget }: KeyboardEvent) => railKeyDown(nativeEvent, currentTarget),
  };
}
