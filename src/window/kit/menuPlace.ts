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
export const AIR = 8;
/** Free space between a menu and the button that opened it. */
const GAP = 4;

interface Place {
  x: number;
  y: number;
  /** In a window that has no room for all of the menu. */
  maxHeight?: number;
}

/**
 * Where a menu goes: below its button, above it, or beside it, wherever there is room. It never covers the button: who presses
 * that again to close the menu would choose something in it.
 */
export function menuPlace(button: Box, menu: Size, window: Size, align: 'left' | 'right'): Place {
  const within = (at: number, size: number, room: number) => Math.max(AIR, Math.min(at, room - size - AIR));
  const x = within(align === 'right' ? button.right - menu.width : button.left, menu.width, window.width);
  const below = button.bottom + GAP;
  const roomBelow = window.height - AIR - below;
  const roomAbove = button.top - GAP - AIR;
  if (menu.height <= roomBelow) return { x, y: below };
  if (menu.height <= roomAbove) return { x, y: button.top - GAP - menu.height };

  const sides = [button.right + GAP, button.left - GAP - menu.width];
  if (align === 'right') sides.reverse();
  const beside = sides.find((side) => side === within(side, menu.width, window.width));
  if (beside !== undefined) return { x: beside, y: within(button.top, menu.height, window.height) };
  return roomBelow < roomAbove ? { x, y: AIR, maxHeight: roomAbove } : { x, y: below, maxHeight: roomBelow };
}
