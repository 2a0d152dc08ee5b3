import './about.css';
import { useEffect, useState } from 'react';
import { APP_NAME } from '../../shared/brand.ts';
import { notesBetween } from '../../shared/releaseNotes/index.ts';
import type { WhatsNewInfo } from '../../shared/update/types.ts';
import { useApp } from '../app/context.ts';
import { ipcInvoke } from '../app/request.ts';
import { Icon } from '../kit/Icon.tsx';
import { Modal } from '../kit/Modal.tsx';
import { useUnasked } from '../kit/unasked.ts';
import { ReleaseChanges } from './releaseEntry.tsx';

/** Tells after an update what it brought, once. */
export function WhatsNewDialog() {
  const { openReleaseNotes } = useApp();
  const [info, setInfo] = useState<WhatsNewInfo | null>(null);
  useEffect(() => {
    ipcInvoke('app:whatsNew').then(setInfo, () => {});
  }, []);
  const isOpen = useUnasked(info !== null);
  if (!info || !isOpen) return null;

  const { from, to } = info;
  const entries = notesBetween(from, to);
  const close = () => {
    setInfo(null);
    void ipcInvoke('app:whatsNew:ack').catch(() => {});
  };
  const showAll = () => {
    close();
    openReleaseNotes();
  };
  return (
    <Modal
      unasked
      title={`${APP_NAME} has been updated`}
      width={600}
      onClose={close}
      closeOnOverlay={false}
      footer={
        <>
          <button type="button" className="btn quiet" onClick={showAll}>
            <Icon name="list" />
            All release notes
          </button>
          <span className="gap" />
          <button type="button" className="btn main" data-autofocus onClick={close}>
            Got it
          </button>
        </>
      }
    >
      <p className="done">
        <Icon name="check" />
        <span>
          You are now using{' '}
          <b>
            {APP_NAME} {to}
          </b>
          {from && ` (updated from ${from})`}. Your books and settings are unchanged.
        </span>
      </p>
      {!entries.length && <p className="muted">This version has no release notes.</p>}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <section className="document" aria-label="Changes" tabIndex={0}>
        {entries.map((entry) => (
          <ReleaseChanges key={entry.version} entry={entry} heading={`What’s new in ${entry.version}`} />
        ))}
      </section>
    </Modal>
  );
}
