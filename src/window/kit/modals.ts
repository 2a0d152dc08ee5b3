const FOCUSABLE_SELECTOR = [
  'a[href]',
  'button:not(:disabled)',
  'input:not(:disabled, [type="hidden"])',
  'select:not(:disabled)',
  'textarea:not(:disabled)',
  '[tabindex]:not([tabindex="-1"])',
  '[contenteditable]:not([contenteditable="false"])',
].join();

type ModalListener = (open: boolean) => void;

/** The open modal windows in the order in which they opened. */
const open: HTMLElement[] = [];
const listeners = new Set<ModalListener>();

/** Where the focus goes back to when a modal window closes. */
const openers = new WeakMap<Element, Element | null>();

export function isModalOpen(): boolean {
  return open.length > 0;
}

/** Tells the listener after every opening and closing whether any modal window is open. */
export function onModalChange(listener: ModalListener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** What Tab can reach inside the container, in document order. */
export function focusableIn(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(
    (element) => element.tabIndex >= 0 && element.getClientRects().length > 0 && !element.closest('[inert]'),
  );
}

/**
 * Takes the modal window in, moves the focus into it, and answers how to let it go again. With `takesFocus` the window has
 * the focus itself, and none of its buttons.
 */
export function pushModal(modal: HTMLElement, opener: Element | null, { takesFocus = false } = {}): () => void {
  openers.set(modal, opener);
  open.push(modal);
  tell();
  if (!modal.contains(document.activeElement))
    ((!takesFocus && modal.querySelector<HTMLElement>('[data-autofocus]')) || modal).focus({ preventScroll: true });
  return () => {
    open.splice(open.lastIndexOf(modal), 1);
    tell();
    const focused = document.activeElement;
    if (!focused || focused === document.body || modal.contains(focused)) refocus(opener);
  };
}

/** An opener that lay in a modal window which has closed since hands on to the opener of that window. */
function refocus(opener: Element | null): void {
  let target = opener;
  while (target && !target.isConnected) {
    const modal: Element | null = target.closest('[aria-modal]');
    target = (modal && openers.get(modal)) ?? null;
  }
  if (!(target instanceof HTMLElement) || target === document.body) return;
  target.focus({ preventScroll: true });
  if (entered) returned = { to: target, at: performance.now() };
}

/** So long after Enter has closed a window, another Enter is the second half of a double press. */
const DOUBLE_MS = 400;

/** Whether Enter was the key pressed last. */
let entered = false;
/** The opener that has the focus again since Enter closed its window. */
let returned: { to: HTMLElement; at: number } | undefined;

/** Enter, pressed twice or held for a moment, would open the window again that it has just closed. */
function holdSecondEnter(event: KeyboardEvent): void {
  entered = event.key === 'Enter';
  const isSecond =
    entered &&
    returned?.to === event.target &&
    returned.to instanceof HTMLButtonElement &&
    (event.repeat || event.timeStamp - returned.at < DOUBLE_MS);
  if (isSecond) event.preventDefault();
  else returned = undefined;
}

/** What closes a window next is not Enter, but the mouse or Escape, which is heard nowhere else. */
export function forgetEnter(): void {
  entered = false;
}

function tell(): void {
  for (const listener of listeners) {
    try {
      listener(isModalOpen());
    } catch (error) {
      console.error(error); // the other listeners are told all the same
    }
  }
}

/** Keeps Tab inside the topmost modal window. */
function trapModalFocus(event: KeyboardEvent): void {
  const modal = open.at(-1);
  const focused = document.activeElement;
  if (event.key !== 'Tab' || event.defaultPrevented || !modal || focused?.closest('[role="menu"]')) return;
  const stops = focusableIn(modal);
  const first = stops[0] ?? modal;
  const last = stops.at(-1) ?? modal;
  const leaving = event.shiftKey ? focused === first || focused === modal : focused === last;
  if (stops.length && modal.contains(focused) && !leaving) return;
  event.preventDefault();
  (event.shiftKey ? last : first).focus();
}

document.addEventListener('keydown', trapModalFocus);
document.addEventListener('keydown', holdSecondEnter, true);
document.addEventListener('mousedown', forgetEnter, true);
