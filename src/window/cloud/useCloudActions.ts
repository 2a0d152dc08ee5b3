import { APP_NAME } from '../../shared/brand.ts';
import { ipcInvoke } from '../app/request.ts';
import { useShowError } from '../app/useShowError.ts';
import { useDialogs } from '../kit/dialogService.ts';
import { useToast } from '../kit/toast.ts';
import { refreshCloudStatus } from './cloudStatus.ts';

/** What the Settings tab does by itself, without a dialog of its own. */
export function useCloudActions() {
  const dialogs = useDialogs();
  const toast = useToast();
  const showError = useShowError();

  const runCloudAction = async (request: () => Promise<unknown>, successText?: string): Promise<void> => {
    try {
      await request();
      await refreshCloudStatus();
      if (successText) toast(successText, { kind: 'success' });
    } catch (error) {
      showError(error);
    }
  };

  return {
    runCloudAction,
    async confirmTurnOffSync(): Promise<void> {
      const isSure = await dialogs.confirm({
        title: 'Turn off cloud sync on this computer?',
        message:
          'Your books stay on this computer and in your cloud library. Your other computers keep syncing. You can set it up again later with your sync password.',
        confirmLabel: 'Turn off',
      });
      if (isSure) await runCloudAction(() => ipcInvoke('cloud:turnOff'), 'Cloud sync is off on this computer.');
    },
    async confirmDeleteCloudLibrary(): Promise<void> {
      const isSure = await dialogs.confirm({
        title: 'Delete your cloud library?',
        message: `This deletes every encrypted ${APP_NAME} file from your Google Drive and turns sync off. The books on your computers are not deleted, but your other computers stop syncing. This cannot be undone.`,
        confirmLabel: 'Delete cloud library',
        danger: true,
      });
      if (isSure)
        await runCloudAction(
          () => ipcInvoke('cloud:deleteCloudCopy'),
          'Your cloud library was deleted from Google Drive.',
        );
    },
  };
}
