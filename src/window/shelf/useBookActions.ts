import { useMemo } from 'react';
import { ipcInvoke } from '../app/request.ts';
import { useShowError } from '../app/useShowError.ts';
import { cloudStatus } from '../cloud/cloudStatus.ts';
import { useDialogs } from '../kit/dialogService.ts';
import { useToast } from '../kit/toast.ts';
import { type BookActions, bookActions } from './bookActions.ts';

/** The actions on one book, in this window's dialogs and notices. */
export function useBookActions(onChanged?: (result?: unknown) => void): BookActions {
  const dialogs = useDialogs();
  const toast = useToast();
  const showError = useShowError();
  return useMemo(() => {
    const isSynced = () => cloudStatus.getView().enabled;
    return bookActions({ request: ipcInvoke, dialogs, toast, showError, isSynced, onChanged });
  }, [dialogs, toast, showError, onChanged]);
}
