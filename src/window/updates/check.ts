import type { UpdateCheckResult, UpdateRequest } from '../../shared/update/types.ts';
import { ipcInvoke, messageOf } from '../app/request.ts';
import type { Toast } from '../kit/toast.ts';
import type { Prompt } from './updatePrompts.ts';

/** Asks for a newer version. That it could not be asked for is an answer, too. */
export const askForUpdate = (options?: UpdateRequest, invoke = ipcInvoke): Promise<UpdateCheckResult> =>
  invoke('update:check', options).catch((error) => ({
    status: 'error',
    server: options?.server ?? 'eu',
    message: messageOf(error),
  }));

/** Tells how the check went that the writer asked for. What there is to decide is left to the prompt. */
export function tellOfCheck(result: UpdateCheckResult, toast: Toast, prompt: (prompt: Prompt) => void): void {
  if (result.status === 'available') prompt({ kind: 'available', ...result });
  else if (result.status === 'error' && result.canFallback)
    prompt({ kind: 'euUnavailable', message: result.message, detail: result.detail ?? '' });
  else if (result.status === 'latest') toast(`You have the latest version (${result.version}).`, { kind: 'success' });
  else if (result.status === 'off') toast('Update checks are turned off in this copy of the app.');
  else
    toast(
      `${result.message || 'The update server could not be reached.'} Check the internet connection and try again.`,
      { kind: 'error', title: 'Could not check for updates' },
    );
}

/** Has the window's one prompt about updates show something. */
export const openUpdatePrompt = (detail: Prompt): void =>
  void window.dispatchEvent(new CustomEvent('ml-update-available', { detail }));
