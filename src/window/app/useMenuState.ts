import { useEffect } from 'react';
import type { ViewName } from '../../shared/app/types.ts';
import { isModalOpen, onModalChange } from '../kit/modals.ts';
import { ipcInvoke } from './request.ts';

/** Tells the main process what the window shows, so that it can enable the menu's items. */
export function useMenuState(view: ViewName): void {
  useEffect(() => {
    let reported: boolean | undefined;
    const report = (dialog: boolean) => {
      if (dialog === reported) return;
      reported = dialog;
      ipcInvoke('app:menuState', { view, dialog }).catch(() => {});
    };
    report(isModalOpen());
    return onModalChange(report);
  }, [view]);
}
