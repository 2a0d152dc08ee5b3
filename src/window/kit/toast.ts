import { createContext, useContext } from 'react';

export type ToastKind = 'info' | 'success' | 'error';

export interface ToastOptions {
  kind?: ToastKind;
  title?: string | undefined;
  /** Milliseconds; 0 keeps the notice until the writer dismisses it. */
  timeout?: number;
  action?: { label: string; onClick: () => void };
}

/** Shows a notice and answers its id. */
export type Toast = (message: string, options?: ToastOptions) => string;

export const ToastContext = createContext<Toast | undefined>(undefined);

/** The notices of the window; every screen and every dialog lies inside their provider. */
export function useToast(): Toast {
  return useContext(ToastContext)!;
}
