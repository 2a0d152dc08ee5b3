import { useCallback } from 'react';
import { useToast } from '../kit/toast.ts';
import { messageOf } from './request.ts';

/** Shows a failure's message as an error notice. */
export function useShowError(): (error: unknown) => void {
  const toast = useToast();
  return useCallback((error) => void toast(messageOf(error), { kind: 'error' }), [toast]);
}
