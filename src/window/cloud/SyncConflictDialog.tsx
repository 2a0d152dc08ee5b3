import './cloud.css';
import { useEffect, useEffectEvent, useState } from 'react';
import { APP_NAME } from '../../shared/brand.ts';
import type { ConflictVersion, SyncConflictDetails } from '../../shared/cloud/types.ts';
import { flushAll } from '../app/flush.ts';
import { formatCount } from '../app/format.ts';
import { IpcError, ipcInvoke } from '../app/request.ts';
import { useShowError } from '../app/useShowError.ts';
import { Modal } from '../kit/Modal.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { useWhileShown } from '../kit/useWhileShown.ts';
import { refreshCloudStatus } from './cloudStatus.ts';

/** What "Keep both" does. */
const KEEP_BOTH_HINTS: Record<SyncConflictDetails['kind'], (device: string) => string> = {
  chapter: (device) => `“Keep both” saves ${device}’s version as a new chapter right after this one.`,
  character: (device) => `“Keep both” saves ${device}’s version as a new character beside this one.`,
  notes: (device) => `“Keep both” adds ${device}’s version to the end of this page.`,
};

/** Where the version goes that is not kept. */
const COPY_HINTS: Record<SyncConflictDetails['kind'], string> = {
  chapter: 'The version that you do not keep stays in the book folder’s .versions folder for 30 days.',
  character: 'The version that you do not keep stays in the .versions folder beside the character’s file for 30 days.',
  notes: 'The version that you do not keep stays in the .versions folder beside the page’s file for 30 days.',
};

interface SyncConflictDialogProps {
  onClose: () => void;
  /** It opens by itself. */
  unasked?: boolean;
}

/** The texts that were changed on two computers, one after another: which version is to stay? */
export function SyncConflictDialog({ onClose, unasked = false }: SyncConflictDialogProps) {
  const showError = useShowError();
  const [waiting, setWaiting] = useState<SyncConflictDetails[]>();
  const [isBusy, setBusy] = useState(false);

  const close = useWhileShown(onClose);
  const finish = async () => {
    await refreshCloudStatus().catch(() => {});
    close();
  };
  const look = async () => {
    const found = await ipcInvoke('cloud:conflicts');
    if (found.length) setWaiting(found);
    else await finish();
  };
  const load = useEffectEvent(async () => {
    try {
      const focused = document.activeElement as HTMLElement | null;
      const flushed = flushAll(); // what was typed last belongs to this computer's version
      focused?.focus(); // the dialog keeps the focus that this takes from fields
      await flushed;
      await look();
    } catch (error) {
      showError(error);
      close();
    }
  });
  useEffect(() => void load(), []);

  const [conflict, ...others] = waiting ?? [];
  const resolve = async (choice: 'local' | 'remote' | 'both') => {
    setBusy(true);
    try {
      await ipcInvoke('cloud:resolve', conflict!.id, choice);
      if (others.length) setWaiting(others);
      else await finish();
    } catch (error) {
      showError(error);
      // The choice was about a text that is no longer there.
      if (error instanceof IpcError && error.code === 'CHANGED') await look().catch(showError);
    }
    setBusy(false);
  };

  const count = others.length ? ` (1 of ${others.length + 1})` : '';
  return (
    <Modal
      title={`Sync conflict${count}`}
      width={conflict ? 960 : 900}
      unasked={unasked}
      onClose={onClose}
      footer={
        conflict && (
          <Choices key={conflict.id} conflict={conflict} isBusy={isBusy} onChoose={resolve} onClose={onClose} />
        )
      }
    >
      {conflict ? (
        <Versions key={conflict.id} conflict={conflict} />
      ) : (
        <div className="empty" role="status" aria-label="Loading">
          <Spinner size={22} />
        </div>
      )}
    </Modal>
  );
}

function Versions({ conflict }: { conflict: SyncConflictDetails }) {
  const { chapterTitle, bookTitle, kind, hasCommon, local, remote } = conflict;
  return (
    <div className="flow">
      <p>
        “<b>{chapterTitle}</b>” in <i>{bookTitle}</i>{' '}
        {hasCommon ? 'was changed on this computer and on' : 'is not the same on this computer and on'}{' '}
        <b>{remote.device}</b>
        {hasCommon && ' before they synced'}. Which version should {APP_NAME} keep?{' '}
        <span className="muted">
          {KEEP_BOTH_HINTS[kind](remote.device)} {COPY_HINTS[kind]}
        </span>
      </p>
      <div className="texts versions">
        <Version name="This computer" version={local} />
        <Version name={remote.device} version={remote} />
      </div>
    </div>
  );
}

function Version({ name, version: { text, missing, modified, words } }: { name: string; version: ConflictVersion }) {
  return (
    <section>
      <h3>
        {name}{' '}
        <span className="caption">
          {timeText(modified)} · {formatCount(words)} words
        </span>
      </h3>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled by keyboard, too */}
      <section className="passage" aria-label={`${name}’s version`} tabIndex={0}>
        {missing === undefined ? text : <p className="muted">{missing}</p>}
      </section>
    </section>
  );
}

/** "Mar 5, 3:07 PM" as the computer's locale writes it. */
const timeText = (when: string) =>
  when &&
  new Date(when).toLocaleString(undefined, { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' });

interface ChoicesProps {
  conflict: SyncConflictDetails;
  isBusy: boolean;
  onChoose: (choice: 'local' | 'remote' | 'both') => void;
  onClose: () => void;
}

/** A version that cannot be had cannot be kept. Each conflict has buttons of its own: a key held down presses one of them. */
function Choices({ conflict: { local, remote }, isBusy, onChoose, onClose }: ChoicesProps) {
  const hasLocal = local.missing === undefined;
  const hasRemote = remote.missing === undefined;
  return (
    <>
      <button type="button" className="btn quiet" disabled={isBusy} onClick={onClose}>
        Decide later
      </button>
      <span className="gap" />
      <button
        type="button"
        className="btn"
        disabled={isBusy || !hasLocal || !hasRemote}
        onClick={() => onChoose('both')}
      >
        Keep both
      </button>
      <button type="button" className="btn" disabled={isBusy || !hasRemote} onClick={() => onChoose('remote')}>
        Keep {remote.device}’s version
      </button>
      <button type="button" className="btn main" disabled={isBusy || !hasLocal} onClick={() => onChoose('local')}>
        Keep this computer’s version
      </button>
    </>
  );
}
