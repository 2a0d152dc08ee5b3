import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { ipcInvoke } from '../app/request.ts';
import { CopyrightDetails, type LoadedDetails } from './copyrightDetails.ts';
import type { FormEdits } from './formEdits.ts';

interface EditedDetails extends LoadedDetails, FormEdits {
  /** Some of them are not saved. */
  isChanged: boolean;
  /** Saves the changed details before the dialog goes on; answers whether there were any. */
  save(): Promise<boolean>;
}

/** A book's details for a dialog that shows the copyright page's editor; null until they are loaded. */
export function useCopyrightDetails(bookId: string): EditedDetails | null {
  const details = useMemo(() => new CopyrightDetails(bookId, ipcInvoke), [bookId]);
  const { loaded } = useSyncExternalStore(details.subscribe, details.getView);
  useEffect(() => void details.load(), [details]);
  return loaded ? { ...loaded, ...details.edits, isChanged: details.isChanged, save: details.save } : null;
}
