import { createContext, useContext } from 'react';

export type ToastKind = 'info' | 'success' | 'error';

export interface ToastOptions {
  kind?: ToastKind;
  title?: string | undefined;
  /** Milliseconds; 0 keeps the notice until the writer dismisses it. */
  timeout?: number;
  action?: { label: string; onClick: () => void };
  /** The notice goes by itself when what it says holds no more. */
  until?: AbortSignal;
  /** The writer has dismissed it, or pressed its button. */
  onDismiss?: () => void;
}

/** Shows a notice and answers its id. */
export type Toast = (message: string, options?: ToastOptions) => string;

const MOST = 3;

/**
 * The notices once another one has come. Of those that go by themselves, only the newest have room, and none that says the
 * same. Those that stay are at the bottom, where none that goes can move them under the pointer: one may have the only copy
 * of a text.
 */
export function withNotice<Notice extends { message: string; isKept: boolean }>(
  shown: readonly Notice[],
  coming: Notice,
): Notice[] {
  const kept = shown.filter(({ isKept }) => isKept);
  const room = Math.max(0, MOST - 1 - kept.length);
  const others = shown.filter(({ isKept, message }) => !isKept && message !== coming.message);
  const passing = others.slice(Math.max(0, others.length - room));
  return coming.isKept ? [...passing, ...kept, coming] : [...passing, coming, ...kept];
}

export const ToastContext = createContext<Toast | undefined>(undefined);

/** The notices of the window; every screen and every dialog lies inside their provider. */
export function useToast(): Toast {
  return useContext(ToastContext)!;
}
