import {
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  useContext,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { DialogContext } from './dialogService.ts';
import { useEscape } from './escape.ts';
import { Icon } from './Icon.tsx';
import { forgetEnter, pushModal } from './modals.ts';

/** So long it takes to see that a window has opened by itself. */
const SURPRISE_MS = 700;

interface ModalProps {
  title?: ReactNode;
  /** Its name where it has no title. */
  'aria-label'?: string;
  /** What it is about: the first thing in it, heard with its name. */
  message?: ReactNode;
  /** Called to close the window. Without it the window cannot be closed from inside. */
  onClose?: (() => void) | undefined;
  children?: ReactNode;
  footer?: ReactNode;
  width?: number;
  className?: string;
  closeOnOverlay?: boolean;
  /** Its content is two panes side by side, each of which scrolls by itself. */
  hasPanes?: boolean;
  /** Whether there are unsaved changes. When absent, any input inside the window counts as one. */
  dirty?: boolean;
  /** It opens by itself, behind the gate of `unasked.ts`: a key that was meant for the page presses nothing in it. */
  unasked?: boolean;
}

/** For a moment no key does anything: it was on its way to the page. Answers how to end that. */
function holdKeys(): () => void {
  const hold = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  const stop = () => window.removeEventListener('keydown', hold, { capture: true });
  window.addEventListener('keydown', hold, { capture: true });
  setTimeout(stop, SURPRISE_MS);
  return stop;
}

/**
 * A window in the middle of the dimmed screen. It takes the focus to the element marked `data-autofocus` and gives it
 * back when it closes. Input inside an element marked `data-no-dirty` never counts as a change.
 */
export function Modal({
  title,
  'aria-label': label,
  message,
  onClose,
  children,
  footer,
  width,
  className = '',
  closeOnOverlay = true,
  hasPanes = false,
  dirty,
  unasked = false,
}: ModalProps) {
  const dialogs = useContext(DialogContext);
  const heading = useId();
  const about = useId();
  const element = useRef<HTMLDivElement>(null);
  const touched = useRef(false);
  const asking = useRef(false);
  const [opener] = useState(() => document.activeElement);
  const isDirty = () => dirty ?? touched.current;

  const requestClose = async () => {
    if (!onClose || asking.current) return;
    if (isDirty() && dialogs) {
      asking.current = true;
      const place = title && typeof title === 'string' ? `“${title}”` : 'this window';
      const discard = await dialogs.confirm({
        title: 'Discard your changes?',
        message: `The changes you made in ${place} are not saved yet.`,
        confirmLabel: 'Discard changes',
        cancelLabel: 'Keep editing',
        danger: true,
        defaultCancel: true,
      });
      asking.current = false;
      if (!discard) return;
    }
    onClose();
  };
  useEscape(true, () => {
    forgetEnter();
    void requestClose();
  });

  useLayoutEffect(() => {
    const modal = element.current!;
    // Listened to on the element itself: through React, the input of dialogs opened from here would arrive as well.
    const touch = ({ target }: Event) => {
      if (!(target as Element).closest('[data-no-dirty]')) touched.current = true;
    };
    modal.addEventListener('input', touch);
    modal.addEventListener('change', touch);
    const close = pushModal(modal, opener, { takesFocus: unasked });
    const stopHolding = unasked ? holdKeys() : undefined;
    return () => {
      stopHolding?.();
      close();
    };
  }, [opener, unasked]);

  // Who opens the window with a double click has not seen it yet: the second half would close it, or press a button of it.
  const isSeen = useRef(false);
  const holdDoubleClick = (event: MouseEvent) => {
    if (event.detail < 2) isSeen.current = true;
    if (isSeen.current) return;
    event.preventDefault();
    event.stopPropagation();
  };

  const pressBackdrop = (event: MouseEvent) => {
    if (event.target !== event.currentTarget) return;
    event.preventDefault(); // the focus stays where it is
    if (closeOnOverlay && !isDirty()) onClose?.();
  };

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape
    <div
      className="backdrop"
      onMouseDownCapture={holdDoubleClick}
      onClickCapture={holdDoubleClick}
      onMouseDown={pressBackdrop}
    >
      <div
        ref={element}
        className={`modal ${className}`}
        style={width ? ({ '--width': `${width}px` } as CSSProperties) : undefined}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        aria-describedby={message ? about : undefined}
        aria-labelledby={title ? heading : undefined}
        tabIndex={-1}
      >
        {title && (
          <div className="head">
            <h2 id={heading}>{title}</h2>
            {onClose && (
              <button type="button" className="icon-btn" aria-label="Close" onClick={requestClose}>
                <Icon name="x" />
              </button>
            )}
          </div>
        )}
        <div className={hasPanes ? 'body panes' : 'body'}>
          {message && (
            <p id={about} className="message">
              {message}
            </p>
          )}
          {children}
        </div>
        {footer && <div className="foot">{footer}</div>}
      </div>
    </div>,
    document.body,
  );
}
