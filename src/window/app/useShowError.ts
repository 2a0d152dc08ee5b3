import { useCallback } from 'react';
import { useToast } from '../kit/toast.ts';

/** Shows a failure's message as an error notice. */
export function useShowError(): (error: unknown) => void {
  const toast = useToast();
  return useCallback(
    (error) => void toast(error instanceof Error ? error.message : String(error), { kind: 'error' }),
    [toast],
  );
}
