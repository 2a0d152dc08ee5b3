import type { MouseEvent } from 'react';

/** Leaves out the second half of a double click: by then something else may have moved under the pointer. */
export const onSingle =
  <Pressed extends Element>(act: (event: MouseEvent<Pressed>) => void) =>
  (event: MouseEvent<Pressed>): void => {
    if (event.detail < 2) act(event);
  };
