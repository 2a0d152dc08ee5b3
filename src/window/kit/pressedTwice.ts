/**
 * Who presses twice means what they pressed first. When a card, a notice or a question has gone with the first press, and
 * another button has come under the unmoved mouse, the second one does nothing: nobody has seen yet what it would do.
 */

/** So long it takes to see that something else is there. */
const SURPRISE_MS = 1200;
/**
 * A double click is no longer. What stood behind a dialog has been in view, and so has the next notice; one that offers
 * something, a text perhaps, gets more time.
 */
const DOUBLE_MS = 500;
/** A hand at rest moves the mouse no further. */
const REST_PX = 8;

/** A list of suggestions is one button. Fields and sliders, which a label may hold with their value, are none. */
const BUTTONS =
  'button, a, summary, select, [type="checkbox"], [type="radio"], label:has([type="checkbox"], [type="radio"]), [role="listbox"]';
/** Each of them is a matter of its own. Elsewhere, the same button of the next card may follow under the mouse. */
const MATTERS = '[aria-modal], [role="menu"], .notice, .banner';
/** They say something else after each press, and are the same. */
const SWITCHES = 'label, [aria-pressed], [aria-expanded], [aria-checked], [aria-selected], [data-switch]';
const BACKDROP = '.backdrop';

interface Press {
  button: Element;
  label: string | null;
  matter: Element | null;
  /** A dialog of several steps has a heading for each. */
  heading: string | null | undefined;
  /** Beside a dialog: what else has been in view behind it. */
  behind: readonly Element[];
  x: number;
  y: number;
  at: number;
}

function pressOf({ target, clientX: x, clientY: y, timeStamp: at }: PointerEvent): Press | undefined {
  if (!(target instanceof Element)) return;
  const button = target.closest(BUTTONS) ?? (target.matches(BACKDROP) ? target : null); // which closes its dialog
  if (!button) return;
  const matter = button.closest(MATTERS);
  const name = button.getAttribute('aria-label');
  const label = (name && button.getAttribute('title')) || (name ?? button.textContent); // the name may add whose button it is
  const behind = button.matches(BACKDROP) ? [...document.querySelectorAll(MATTERS)] : [];
  return { button, label, matter, heading: matter?.querySelector('h2')?.textContent, behind, x, y, at };
}

const rowOfTabs = ({ button }: Press) => button.matches('[role="tab"]') && button.closest('[role="tablist"]');

function isSame(a: Press, b: Press): boolean {
  const row = rowOfTabs(a);
  if (row && row === rowOfTabs(b)) return true;
  if (a.matter !== b.matter || a.heading !== b.heading) return false;
  return a.label === b.label || (a.button === b.button && a.button.matches(SWITCHES));
}

function isSoon(a: Press, b: Press): boolean {
  const wasRead = a.matter?.matches('.notice') && b.matter?.matches('.notice:not(:has(.link))');
  const wasBehind = a.button.matches(BACKDROP) && (!b.matter || a.behind.includes(b.matter));
  return b.at - a.at < (wasRead || wasBehind ? DOUBLE_MS : SURPRISE_MS) && Math.hypot(a.x - b.x, a.y - b.y) <= REST_PX;
}

let last: Press | undefined;
let isHeld = false;

function look(event: PointerEvent): void {
  const press = pressOf(event);
  isHeld = !!press && !!last && isSoon(last, press) && !isSame(last, press);
  if (!isHeld) last = press;
}

function hold(event: MouseEvent): void {
  if (!isHeld || (event.type === 'click' && !event.detail)) return; // the keyboard clicks, too
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** Who has gone on with the keyboard, or has scrolled, is no longer at their first press. */
function forget(): void {
  last = undefined;
}

for (const type of ['keydown', 'wheel', 'pointercancel']) // a finger that scrolls cancels its press
  window.addEventListener(type, forget, { capture: true, passive: true });
window.addEventListener('pointerdown', look, true);
for (const type of ['pointerdown', 'mousedown', 'click', 'dblclick'] as const)
  window.addEventListener(type, hold, true);
