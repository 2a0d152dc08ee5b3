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
 * The notices that stay when another one comes: of those that go by themselves, only the newest have room, and none that
 * says the same.
 */
export function makeRoom<Notice extends { message: string; isKept: boolean }>(
  shown: readonly Notice[],
  coming: string,
): Notice[] {
  let room = MOST - 1 - shown.filter(({ isKept }) => isKept).length;
  return shown
    .toReversed()
    .filter(({ isKept, message }) => isKept || (message !== coming && room-- > 0))
    .reverse();
}

export const ToastContext = createContext<Toast | undefined>(undefined);

/** The notices of the window; every screen and every dialog lies inside their provider. */
export function useToast(): Toast {
  return useContext(ToastContext)!;
}
