import { useMemo } from 'react';
import { useApp } from '../app/context.ts';
import { flushAll } from '../app/flush.ts';
import { mayLeave } from '../app/leaving.ts';
import { notePlace } from '../app/place.ts';
import { ipcInvoke } from '../app/request.ts';
import { useShowError } from '../app/useShowError.ts';
import { hideBusyOverlay, showBusyOverlay } from '../kit/busyOverlay.ts';
import { useDialogs } from '../kit/dialogService.ts';
import { useToast } from '../kit/toast.ts';
import { useLatest } from '../kit/useLatest.ts';
import { chooseBookshelf, type SwitchOptions, switchBookshelf } from './bookshelfSwitch.ts';

/** Opening another bookshelf from a screen or dialog; the options are those of its latest drawing. */
export function useBookshelfSwitch(options: SwitchOptions = {}) {
  const { libraryPath } = useApp().settings;
  const latest = useLatest({ ...options, libraryPath });
  const dialogs = useDialogs();
  const toast = useToast();
  const showError = useShowError();
  return useMemo(() => {
    const tools = {
      request: ipcInvoke,
      dialogs,
      toast,
      showError,
      showBusy: showBusyOverlay,
      hideBusy: hideBusyOverlay,
      mayLeave,
      flush: flushAll,
      reloadPage() {
        notePlace({ name: 'shelf' });
        location.reload();
      },
      latest: () => latest.current,
    };
    return {
      switchTo: (path: string) => switchBookshelf(path, tools),
      choose: () => chooseBookshelf(tools),
    };
  }, [dialogs, toast, showError]);
}
