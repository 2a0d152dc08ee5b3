import { type ReactNode, useCallback, useState } from 'react';
import { Icon } from './Icon.tsx';
import type { IconName } from './icons.ts';
import { type Toast, ToastContext, type ToastKind, type ToastOptions, withNotice } from './toast.ts';

interface Notice extends Pick<ToastOptions, 'title' | 'action' | 'onDismiss'> {
  id: string;
  message: string;
  kind: ToastKind;
  /** Until the writer dismisses it: what it offers may be nowhere else. */
  isKept: boolean;
}

const TIMEOUT: Record<ToastKind, number> = { error: 12_000, success: 3500, info: 6000 };
const ICON: Record<ToastKind, IconName> = { error: 'alert', success: 'check', info: 'info' };

/** Draws the notices in the lower left corner, above everything but the busy layer. */
export function ToastProvider({ children }: { children: ReactNode }) {
  const [notices, setNotices] = useState<Notice[]>([]);
  const dismiss = useCallback((id: string) => setNotices((shown) => shown.filter((notice) => notice.id !== id)), []);

  const toast = useCallback<Toast>(
    (message, { kind = 'info', title, action, timeout = TIMEOUT[kind], until, onDismiss } = {}) => {
      const id = crypto.randomUUID();
      const notice = { id, message, kind, title, action, onDismiss, isKept: !timeout };
      setNotices((shown) => withNotice(shown, notice));
      until?.addEventListener('abort', () => dismiss(id));
      if (timeout) setTimeout(dismiss, timeout, id);
      return id;
    },
    [dismiss],
  );

  return (
    <ToastContext value={toast}>
      {children}
      <section className="notices" aria-live="polite" aria-label="Notices">
        {notices.length > 0 && (
          <div>
            {notices.map(({ id, message, kind, title, action, onDismiss }) => (
              <div key={id} className={`notice ${kind}`}>
                <Icon name={ICON[kind]} />
                <div>
                  {title && <b>{title}</b>}
                  {message}
                  {action && (
                    <button
                      type="button"
                      className="link"
                      onClick={() => {
                        action.onClick();
                        dismiss(id);
                        onDismiss?.();
                      }}
                    >
                      {action.label}
                    </button>
                  )}
                </div>
                <button
                  type="button"
                  aria-label="Dismiss"
                  onClick={() => {
                    dismiss(id);
                    onDismiss?.();
                  }}
                >
                  <Icon name="x" size={14} />
                </button>
              </div>
            ))}
          </div>
        )}
      </section>
    </ToastContext>
  );
}
