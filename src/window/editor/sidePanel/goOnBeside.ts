import type { MouseEvent } from 'react';

/** The button, when the keyboard pressed it. */
export const pressedByKey = ({ detail, currentTarget }: MouseEvent<HTMLElement>): HTMLElement | undefined =>
  detail ? undefined : currentTarget;

/** A button that the keyboard pressed is about to go away, with its card: the next card takes the focus, or the tab. */
export function goOnBeside(button: HTMLElement | undefined): void {
  const card = button?.closest('.remark');
  const next = card?.nextElementSibling ?? card?.previousElementSibling;
  const stop = next?.querySelector<HTMLElement>('.quote:enabled, textarea, .foot .link');
  (stop ?? button?.closest('.side')?.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]'))?.focus();
}
