import type { Bounds } from './browser.ts';

/** A window's size when it is not maximized, where it stands (nothing: the shell finds a place), and its state. */
export interface Place {
  width: number;
  height: number;
  left?: number;
  top?: number;
  maximized?: boolean;
}

/** How much of a window must lie on a display for its writer to take hold of it. */
const GRIP = { side: 100, top: 50, above: 10 };

/** Whether a window of this place could be seen and moved with the mouse on one of these displays. */
export function boundsVisible({ left, top, width }: Partial<Place>, workAreas: Bounds[]): boolean {
  if (!Number.isFinite(left) || !Number.isFinite(top) || !Number.isFinite(width)) return false;
  return workAreas.some(
    (area) =>
      left! + GRIP.side < area.left + area.width &&
      left! + width! - GRIP.side > area.left &&
      top! >= area.top - GRIP.above &&
      top! + GRIP.top < area.top + area.height,
  );
}

const overlap = (a: Bounds, b: Bounds) =>
  Math.max(0, Math.min(a.left + a.width, b.left + b.width) - Math.max(a.left, b.left)) *
  Math.max(0, Math.min(a.top + a.height, b.top + b.height) - Math.max(a.top, b.top));

/**
 * Where a window opens: at its own place when that is usable, else in the middle of a display, which is the one that
 * shows most of `near`, or the primary one. `workAreas` has the primary one first.
 */
export function boundsFor(place: Place, near: Bounds | undefined, workAreas: Bounds[]): Bounds {
  const { width, height, left = 0, top = 0 } = place;
  if (boundsVisible(place, workAreas)) return { left, top, width, height };
  const fallback = workAreas[0] ?? { left: 0, top: 0, width, height };
  const area = near
    ? workAreas.reduce((best, next) => (overlap(next, near) > overlap(best, near) ? next : best), fallback)
    : fallback;
  const middle = (start: number, room: number, size: number) => Math.round(start + Math.max(0, room - size) / 2);
  return {
    left: middle(area.left, area.width, width),
    top: middle(area.top, area.height, height),
    width: Math.min(width, area.width),
    height: Math.min(height, area.height),
  };
}
