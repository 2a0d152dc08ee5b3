import { useCallback, useEffect, useState } from 'react';
import type { SettingsBundle, SettingsChange } from '../../shared/settings/types.ts';
import { useToast } from '../kit/toast.ts';
import { applyLook } from './look.ts';
import { IpcError, ipcInvoke } from './request.ts';
import { useIpcEvent } from './useIpcEvent.ts';
import { useShowError } from './useShowError.ts';

/** The settings in force, with the look they ask for. There is no bundle until the first load succeeds. */
export function useSettings() {
  const toast = useToast();
  const showError = useShowError();
  const [bundle, setBundle] = useState<SettingsBundle>();

  const take = useCallback((arrived: SettingsBundle) => {
    applyLook(arrived.settings);
    setBundle(arrived);
    return arrived;
  }, []);
  const reloadSettings = useCallback(async () => take(await ipcInvoke('settings:get')), [take]);
  const saveSettings = useCallback(
    async (changes: SettingsChange) => {
      try {
        return take(await ipcInvoke('settings:save', changes));
      } catch (error) {
        // Not written, but in force: the window shows what is in force.
        if (error instanceof IpcError && error.code === 'NOT_SAVED') await reloadSettings().catch(() => {});
        throw error;
      }
    },
    [take, reloadSettings],
  );

  useEffect(() => {
    reloadSettings().then(({ warning }) => {
      if (warning) toast(warning, { kind: 'error', timeout: 0 });
    }, showError);
  }, [reloadSettings, toast, showError]);
  useIpcEvent('settings:changed', () => void reloadSettings().catch(() => {}));

  return { bundle, reloadSettings, saveSettings };
}
