import { useCallback, useEffect, useState } from 'react';
import type { UpdateInfo } from '../../shared/update/types.ts';
import { ipcInvoke } from '../app/request.ts';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { useToast } from '../kit/toast.ts';
import { askForUpdate, openUpdatePrompt, tellOfCheck } from '../updates/check.ts';

const date = new Intl.DateTimeFormat(undefined, { year: 'numeric', month: 'short', day: 'numeric' });

/** Looks for a new version when the writer asks. There is nothing to see in a copy that was not installed. */
export function AboutUpdateCheck() {
  const toast = useToast();
  const [info, setInfo] = useState<UpdateInfo>();
  const [isChecking, setIsChecking] = useState(false);
  const refresh = useCallback(() => void ipcInvoke('update:info').then(setInfo, () => {}), []);
  useEffect(refresh, [refresh]);
  if (!info?.active) return null;

  const check = async () => {
    setIsChecking(true);
    const result = await askForUpdate();
    setIsChecking(false);
    refresh();
    tellOfCheck(result, toast, openUpdatePrompt);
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
