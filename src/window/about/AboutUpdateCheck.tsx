import { useCallback, useEffect, useState } from 'react';
import type { UpdateCheckResult, UpdateInfo } from '../../shared/update/types.ts';
import { ipcInvoke, messageOf } from '../app/request.ts';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { useToast } from '../kit/toast.ts';

const date = new Intl.DateTimeFormat(undefined, { year: 'numeric', month: 'short', day: 'numeric' });

/** Hands something to the prompt that offers updates. */
const prompt = (detail: object) => window.dispatchEvent(new CustomEvent('ml-update-available', { detail }));

/** Looks for a new version when the writer asks. There is nothing to see in a copy that was not installed. */
export function AboutUpdateCheck() {
  const toast = useToast();
  const [info, setInfo] = useState<UpdateInfo>();
  const [isChecking, setIsChecking] = useState(false);
  const refresh = useCallback(() => void ipcInvoke('update:info').then(setInfo, () => {}), []);
  useEffect(refresh, [refresh]);
  if (!info?.active) return null;

  const report = (result: UpdateCheckResult | { status: 'error'; message: string }) => {
    if (result.status === 'latest') toast(`You have the latest version (${result.version}).`, { kind: 'success' });
    else if (result.status === 'available') prompt(result);
    else {
      const {
        message = '',
        detail = '',
        canFallback = false,
      } = result as {
        message?: string;
        detail?: string;
        canFallback?: boolean;
      };
      if (canFallback) prompt({ kind: 'euUnavailable', message, detail });
      else
        toast(`${message || 'The update server could not be reached.'} Check the internet connection and try again.`, {
          kind: 'error',
          title: 'Could not check for updates',
        });
    }
  };
  const check = async () => {
    setIsChecking(true);
    const result = await ipcInvoke('update:check').catch((error) => ({
      status: 'error' as const,
      message: messageOf(error),
    }));
    setIsChecking(false);
    refresh();
    report(result);
  };
  return (
    <div className="row">
      <button type="button" className="btn small" disabled={isChecking} onClick={() => void check()}>
        {isChecking ? <Spinner /> : <Icon name="restore" size={14} />}
        Check for updates
      </button>
      <small className="caption">
        {info.lastSuccess ? `Last checked ${date.format(new Date(info.lastSuccess))}` : 'Not checked yet'}
      </small>
    </div>
  );
}
