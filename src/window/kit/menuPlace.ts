interface Size {
  width: number;
  height: number;
}

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Free space between a menu and the edge of the window. */
const AIR = 8;
/** Free space between a menu and the button that opened it. */
const GAP = 4;

/** Where a menu goes: below its button, or above when it would not fit; never out of the window on the left or at the top. */
export function menuPlace(button: Box, menu: Size, window: Size, align: 'left' | 'right'): { x: number; y: number } {
  const x = align === 'right' ? button.right - menu.width : button.left;
  const below = button.bottom + GAP;
  const fits = below + menu.height <= window.height - AIR;
  return {
    x: Math.max(AIR, Math.min(x, window.width - menu.width - AIR)),
    y: fits ? below : Math.max(AIR, button.top - menu.height - GAP),
  };
}
