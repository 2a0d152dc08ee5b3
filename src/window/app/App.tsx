import { useEffect, useMemo, useState } from 'react';
import type { MenuCommand } from '../../shared/app/types.ts';
import { APP_NAME } from '../../shared/brand.ts';
import { isModalOpen } from '../kit/modals.ts';
import { Loading } from '../kit/Spinner.tsx';
import { BookshelfScreen, type ShelfRequest } from '../shelf/BookshelfScreen.tsx';
import { AppMenu } from './AppMenu.tsx';
import { type AppContext, AppContextValue } from './context.ts';
import { flushAll } from './flush.ts';
import { later } from './later.ts';
import { notePlace, viewAt } from './place.ts';
import { screens } from './screens.ts';
import { useIpcEvent } from './useIpcEvent.ts';
import { useKeptEdits } from './useKeptEdits.ts';
import { useMenuState } from './useMenuState.ts';
import { useSettings } from './useSettings.ts';

const {
  CharactersScreen,
  SettingsDialog,
  AboutDialog,
  ReleaseNotesDialog,
  PrivacyPolicyDialog,
  TermsDialog,
  ImportDialog,
  PdfConversionBar,
  WhatsNewDialog,
  UpdatePrompt,
  CloudDialogHost,
} = screens;

/** The editor is the largest part of the window. It comes while the writer looks at the bookshelf. */
const loadBookScreen = async () => (await import('../editor/BookScreen.tsx')).BookScreen;
const BookScreen = later(loadBookScreen);

/** The dialogs that tell something about the program, in the order in which they lie on each other. */
const INFO_DIALOGS = [
  ['about', AboutDialog],
  ['releaseNotes', ReleaseNotesDialog],
  ['privacy', PrivacyPolicyDialog],
  ['terms', TermsDialog],
] as const;
type InfoDialog = (typeof INFO_DIALOGS)[number][0];

/** The window's root: the settings, the view, the window-wide dialogs, and what the main process asks of them. */
export function App() {
  const { bundle, reloadSettings, saveSettings } = useSettings();
  const [view, setView] = useState(() => viewAt(location.hash));
  const [settingsTab, setSettingsTab] = useState<string>();
  const [info, setInfo] = useState<Partial<Record<InfoDialog, boolean>>>({});
  const [importedFile, setImportedFile] = useState<string>();
  const [shelfRequest, setShelfRequest] = useState<ShelfRequest>();
  useMenuState(view.name);
  useKeptEdits();
  useEffect(() => notePlace(view), [view]);

  const actions = useMemo(() => {
    const show = (dialog: InfoDialog) => () => setInfo((shown) => ({ ...shown, [dialog]: true }));
    // The same view object when it is the bookshelf already, so that its screen is not disturbed.
    const goShelf = () => setView((now) => (now.name === 'shelf' ? now : { name: 'shelf' }));
    return {
      openSettings: (tab?: string) => setSettingsTab(tab || 'general'),
      openAbout: show('about'),
      openReleaseNotes: show('releaseNotes'),
      openPrivacy: show('privacy'),
      openTerms: show('terms'),
      openBook: (id, { chapterId } = {}) => setView({ name: 'book', id, chapterId, tick: Date.now() }),
      goShelf,
      async importFile(file) {
        await flushAll();
        goShelf();
        setImportedFile(file);
      },
      openCharacters(id, { title = '', open } = {}) {
        const from = viewAt(location.hash); // the address has the chapter that is open, whoever opened it
        setView({ name: 'characters', id, title, open, chapterId: from.name === 'book' ? from.chapterId : undefined });
      },
    } satisfies Partial<AppContext>;
  }, []);

  const context = useMemo<AppContext | undefined>(
    () => bundle && { settings: bundle.settings, bundle, reloadSettings, saveSettings, ...actions },
    [bundle, reloadSettings, saveSettings, actions],
  );

  const carryOut = async (command: MenuCommand) => {
    if (isModalOpen()) return;
    if (command === 'settings') return actions.openSettings();
    if (command === 'export' || command === 'details') return; // the book screen's
    await flushAll();
    actions.goShelf();
    if (command !== 'shelf') setShelfRequest({ kind: command, tick: Date.now() });
  };
  useIpcEvent('menu:command', (command) => void carryOut(command));
  useIpcEvent('settings:open', (tab) => actions.openSettings(tab));
  useIpcEvent('app:about', actions.openAbout);
  useIpcEvent('app:releaseNotes', actions.openReleaseNotes);
  useIpcEvent('app:privacy', actions.openPrivacy);
  useIpcEvent('app:terms', actions.openTerms);

  useEffect(() => {
    document.title = APP_NAME;
  }, []);
  const hasStarted = !!context;
  useEffect(() => {
    if (hasStarted) requestIdleCallback(loadBookScreen);
  }, [hasStarted]);

  if (!context) return <Loading />;
  return (
    <AppContextValue value={context}>
      <AppMenu view={view.name} />
      {view.name === 'shelf' && <BookshelfScreen ask={shelfRequest} onAsked={() => setShelfRequest(undefined)} />}
      {view.name === 'characters' && (
        <CharactersScreen
          key={view.id}
          bookId={view.id}
          bookTitle={view.title}
          openId={view.open}
          onBack={() => (view.title ? actions.openBook(view.id, view) : actions.goShelf())}
        />
      )}
      {view.name === 'book' && (
        <BookScreen
          key={view.id}
          bookId={view.id}
          requested={view.chapterId ? { chapterId: view.chapterId, tick: view.tick } : undefined}
        />
      )}
      {settingsTab && <SettingsDialog initialTab={settingsTab} onClose={() => setSettingsTab(undefined)} />}
      {INFO_DIALOGS.map(
        ([name, Dialog]) =>
          info[name] && <Dialog key={name} onClose={() => setInfo((shown) => ({ ...shown, [name]: false }))} />,
      )}
      {importedFile && (
        <ImportDialog
          file={importedFile}
          onClose={() => setImportedFile(undefined)}
          onImported={({ id }) => {
            setImportedFile(undefined);
            actions.openBook(id);
          }}
        />
      )}
      <PdfConversionBar />
      <WhatsNewDialog />
      <UpdatePrompt />
      <CloudDialogHost />
    </AppContextValue>
  );
}
