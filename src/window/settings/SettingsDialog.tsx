import './settings.css';
import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { useApp } from '../app/context.ts';
import { applyColorScheme } from '../app/look.ts';
import { ipcInvoke } from '../app/request.ts';
import { Modal } from '../kit/Modal.tsx';
import { onModalChange } from '../kit/modals.ts';
import { Spinner } from '../kit/Spinner.tsx';
import { useToast } from '../kit/toast.ts';
import { useWhileShown } from '../kit/useWhileShown.ts';
import { KeyTests } from './keyTests.ts';
import { SettingsContextValue } from './settingsContext.ts';
import { SettingsCopy } from './settingsCopy.ts';
import { SETTINGS_TABS, type SettingsTabId, tabBodies } from './tabs.ts';

const WIDTH = 860;
const offeredTabs = SETTINGS_TABS.filter(({ id }) => tabBodies[id]);

interface SettingsDialogProps {
  /** A tab's id; another one while the dialog is open leads there. */
  initialTab: string;
  onClose: () => void;
}

/** The window's one place for changing the settings. They are changed on a copy, until they are saved. */
export function SettingsDialog({ initialTab, onClose }: SettingsDialogProps) {
  const { settings: saved, bundle, saveSettings } = useApp();
  const toast = useToast();
  const [copy] = useState(() => new SettingsCopy(bundle, { saveSettings, toast }));
  const [tests] = useState(() => new KeyTests(copy, ipcInvoke));
  const { settings, isChanged, isSaving } = useSyncExternalStore(copy.subscribe, copy.getView);
  const [tab, setTab] = useState('');
  const [asked, setAsked] = useState('');
  const [areKeysShown, showKeys] = useState(false);
  if (asked !== initialTab) {
    setAsked(initialTab);
    setTab(initialTab === 'pangram' ? 'detectors' : initialTab);
  }

  // The colours being tried stay, also when settings that are loaded anew put the saved ones in force.
  useLayoutEffect(() => {
    applyColorScheme(settings.colorScheme, settings.customColors);
  }, [settings.colorScheme, settings.customColors, saved]);

  const context = useMemo(
    () => ({
      copy,
      tests,
      showTab: (id: SettingsTabId) => setTab(id),
      areKeysShown,
      showKeys,
      discardAndClose() {
        applyColorScheme(saved.colorScheme, saved.customColors);
        onClose();
      },
    }),
    [copy, tests, areKeysShown, saved, onClose],
  );
  const finish = useWhileShown(onClose);
  const save = async () => {
    if (await copy.save()) finish();
  };

  const Body = tabBodies[tab as SettingsTabId];
  return (
    <SettingsContextValue value={context}>
      <Modal
        title="Settings"
        width={WIDTH}
        className="settings-dialog"
        hasPanes
        dirty={isChanged}
        onClose={context.discardAndClose}
        footer={
          <>
            <p className="caption">
              These are saved with <span title={bundle.settingsFile}>this bookshelf</span>, except the update choices,
              the Offline mode and the startup screen, which stay with{' '}
              <span title={bundle.computerFile}>this computer</span> for all your bookshelves.
            </p>
            <button type="button" className="btn" onClick={context.discardAndClose}>
              Cancel
            </button>
            <button type="button" className="btn main" disabled={isSaving} onClick={save}>
              {isSaving && <Spinner />}
              Save settings
            </button>
          </>
        }
      >
        <TabList chosen={tab} onChoose={setTab} />
        <Panel key={tab} id={tab}>
          {Body && <Body />}
        </Panel>
      </Modal>
    </SettingsContextValue>
  );
}

/** What the keyboard is on can go with a change that it made, such as sync turned off. Its place is then the panel. */
function Panel({ id, children }: { id: string; children: ReactNode }) {
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const panel = element.current!;
    const keepPlace = () => {
      if (document.activeElement === document.body) panel.focus({ preventScroll: true });
    };
    const watch = new MutationObserver(keepPlace);
    watch.observe(panel, { childList: true, subtree: true });
    const stopListening = onModalChange(() => queueMicrotask(keepPlace)); // a dialog has given the focus back by then
    return () => {
      watch.disconnect();
      stopListening();
    };
  }, []);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a long tab is scrolled by keyboard, too
    <div ref={element} className="page flow" role="tabpanel" aria-labelledby={`setting-tab-${id}`} tabIndex={0}>
      {children}
    </div>
  );
}

interface TabListProps {
  chosen: string;
  onChoose: (id: SettingsTabId) => void;
}

/** One stop for Tab; the arrow keys move the choice. */
function TabList({ chosen, onChoose }: TabListProps) {
  const steer = (event: KeyboardEvent<HTMLElement>) => {
    const at = offeredTabs.findIndex(({ id }) => id === chosen);
    const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key];
    const tab = next === undefined ? undefined : offeredTabs.at(next % offeredTabs.length);
    if (!tab) return;
    event.preventDefault();
    onChoose(tab.id);
    event.currentTarget.querySelector<HTMLElement>(`#setting-tab-${tab.id}`)?.focus();
  };
  const isShown = offeredTabs.some(({ id }) => id === chosen);
  return (
    <div>
      <div className="picks" role="tablist" aria-orientation="vertical" aria-label="Settings" onKeyDown={steer}>
        {offeredTabs.map(({ id, label }, at) => (
          <button
            key={id}
            id={`setting-tab-${id}`}
            type="button"
            role="tab"
            className="pick"
            aria-selected={id === chosen}
            tabIndex={id === chosen || (!isShown && at === 0) ? 0 : -1}
            onClick={() => onChoose(id)}
          >
            <span>{label}</span>
          </button>
        ))}
      </div>
    </div>
  );
}
