import './about.css';
import { useState } from 'react';
import { APP_NAME } from '../../shared/brand.ts';
import { notesFor, RELEASE_NOTES } from '../../shared/releaseNotes/index.ts';
import type { ReleaseNotesResult } from '../../shared/update/types.ts';
import { useApp } from '../app/context.ts';
import { ipcInvoke } from '../app/request.ts';
import { Icon } from '../kit/Icon.tsx';
import { Modal } from '../kit/Modal.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { TabPanel, Tabs } from '../kit/Tabs.tsx';
import { openAddress } from './LinkedText.tsx';
import { ReleaseNoteEntry } from './releaseEntry.tsx';

const TABS = [
  { id: 'this', label: 'This version' },
  { id: 'all', label: 'All versions' },
] as const;

const included: ReleaseNotesResult = { ok: false, versions: [...RELEASE_NOTES], page: '' };

/** What changed: in the running version from its own notes, in all of them as the update server tells it. */
export function ReleaseNotesDialog({ onClose }: { onClose: () => void }) {
  const running = useApp().bundle.app?.version ?? '';
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('this');
  const [all, setAll] = useState<ReleaseNotesResult>();
  const choose = (chosen: typeof tab) => {
    setTab(chosen);
    if (chosen === 'all' && !all) void ipcInvoke('app:releaseNotes').then(setAll, () => setAll(included));
  };
  const entries = tab === 'this' ? [notesFor(running) ?? RELEASE_NOTES[0]!] : (all?.versions ?? []);
  return (
    <Modal
      title="Release notes"
      width={620}
      onClose={onClose}
      footer={
        <>
          {all?.page && (
            <button type="button" className="btn quiet" onClick={() => openAddress(all.page)}>
              <Icon name="external" />
              Open in browser
            </button>
          )}
          <span className="gap" />
          <button type="button" className="btn main" onClick={onClose}>
            Close
          </button>
        </>
      }
    >
      <Tabs label="Release notes" tabs={TABS} chosen={tab} onChoose={choose} />
      <TabPanel id={tab}>
        {tab === 'all' && !all && (
          <p className="muted row" role="status">
            <Spinner /> Loading release notes…
          </p>
        )}
        {tab === 'all' && all && !all.ok && (
          <p className="muted done">
            <Icon name="info" />
            <span>
              The update server could not be reached, so these are the notes included with this copy of {APP_NAME}.
            </span>
          </p>
        )}
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
        <section className="document" aria-label="Changes" tabIndex={0}>
          {entries.map((entry) => (
            <ReleaseNoteEntry key={entry.version} entry={entry} running={running} />
          ))}
        </section>
      </TabPanel>
    </Modal>
  );
}
