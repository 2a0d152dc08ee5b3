import { type flushAll, trackSave } from '../app/flush.ts';
import { countOf } from '../app/format.ts';
import type { mayLeave } from '../app/leaving.ts';
import type { ipcInvoke } from '../app/request.ts';
import type { hideBusyOverlay, showBusyOverlay } from '../kit/busyOverlay.ts';
import type { DialogService } from '../kit/dialogService.ts';
import type { Toast } from '../kit/toast.ts';
import { copyResultText, refusal, switchQuestion } from './switchMessages.ts';

export interface SwitchOptions {
  /** Runs once the other bookshelf is open, before the window starts afresh. */
  onBefore?: (() => unknown) | undefined;
  /** Ends the question before the switch. */
  note?: string | (() => string) | undefined;
}

interface Tools {
  request: typeof ipcInvoke;
  dialogs: Pick<DialogService, 'confirm' | 'alert'>;
  toast: Toast;
  showError: (error: unknown) => void;
  showBusy: typeof showBusyOverlay;
  hideBusy: typeof hideBusyOverlay;
  mayLeave: typeof mayLeave;
  flush: typeof flushAll;
  reloadPage: () => void;
  /** What holds at this moment: read anew at each step. */
  latest: () => SwitchOptions & { libraryPath: string };
}

const OPENING = 'Opening the other bookshelf…';

/** One attempt at a time in the whole window. After a switch it stays set until the page is loaded anew. */
let switching = false;

/** Opens another bookshelf and starts the window afresh on it. Every failure is shown to the writer. */
export async function switchBookshelf(path: string, tools: Tools): Promise<void> {
  if (switching) return;
  switching = true;
  const opened = await openOther(path, tools).catch(tools.showError);
  if (!opened) {
    tools.hideBusy();
    switching = false;
    return;
  }
  try {
    await tools.latest().onBefore?.();
    if (!opened.books) await offerCopy(opened.left, opened.path, tools);
  } catch (error) {
    console.error('after the bookshelf switch', error);
  }
  tools.showBusy(OPENING);
  await tools.request('app:reload').catch(tools.reloadPage);
}

/** Asks the writer for a folder and opens it as the bookshelf. */
export async function chooseBookshelf(tools: Tools): Promise<void> {
  if (switching) return;
  const folder = await tools.request('settings:chooseFolder', tools.latest().libraryPath).catch(() => null);
  if (folder) await switchBookshelf(folder, tools);
}

/** Checks, asks and switches. Answers nothing when the old bookshelf stays open. */
async function openOther(path: string, tools: Tools) {
  const { request, dialogs, toast, showBusy, flush, latest } = tools;
  const shelf = await request('bookshelf:inspect', path);
  if (shelf.current) return void toast('That bookshelf is already open.', { kind: 'info' });
  const refused = refusal(shelf);
  if (refused) return void toast(refused, { kind: 'error' });

  const { note = '' } = latest();
  const sure = await dialogs.confirm(switchQuestion(shelf, typeof note === 'function' ? note() : note));
  if (!sure || !(await tools.mayLeave('switch'))) return undefined;
  const left = latest().libraryPath;
  showBusy(
    OPENING,
    'With cloud sync on, changes still waiting are sent to Google Drive first, so this can take a moment.',
  );
  await flush(); // what was typed up to this layer
  await request('bookshelf:switch', shelf.path);
  return { left, path: shelf.path, books: shelf.books };
}

/** Offers to bring the books along into a bookshelf that has none. */
async function offerCopy(from: string, to: string, { request, dialogs, showBusy, hideBusy }: Tools): Promise<void> {
  const left = await request('bookshelf:inspect', from).catch(() => undefined);
  if (!left?.books) return;
  hideBusy();
  const sure = await dialogs.confirm({
    title: 'Copy your books?',
    message: `The new bookshelf has no books yet. Copy the ${countOf(left.books, 'book')} from\n${from}\ninto it? The originals stay where they are.`,
    confirmLabel: 'Copy books',
    cancelLabel: 'Start empty',
  });
  if (!sure) return;
  const doing = 'Copying your books…';
  showBusy(doing, 'The originals stay where they are.');
  const copying = request('settings:copyLibrary', from, to).then(
    (result) => copyResultText(result, from),
    (error) => `Your books could not be copied: ${error.message}\n\nThe originals are still in\n${from}`,
  );
  const read = async (report: string) => {
    if (!report) return;
    hideBusy();
    await dialogs.alert({ title: 'Not every book was copied', message: report });
  };
  await trackSave(copying.then(read), doing); // a window that is closed meanwhile waits for the reader, too
}
