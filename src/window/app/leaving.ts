import type { ConfirmOptions, DialogService } from '../kit/dialogService.ts';
import { flushAll, type Unsaved, workFailures, workUnderWay } from './flush.ts';
import { ipcInvoke } from './request.ts';

/** What takes the page away, and with it all that only the page has. */
const WAYS = {
  close: { doing: 'close Marrowleaf', button: 'Close and lose it', next: 'Marrowleaf closes' },
  reload: { doing: 'reload the window', button: 'Reload and lose it', next: 'The window reloads' },
  switch: { doing: 'open the other bookshelf', button: 'Switch and lose it', next: 'The other bookshelf opens' },
} as const;
type Way = keyof typeof WAYS;

let dialogs: Pick<DialogService, 'confirm'> | undefined;
let asking: Promise<boolean> | undefined;

/** Has the question asked here, as soon as the window can ask anything. */
export function askBy(service: typeof dialogs): void {
  dialogs = service;
}

/**
 * Saves everything before the page goes. What is kept nowhere is the writer's to let go of: until they answer, and
 * if they would rather stay, everything goes on as before. Answers whether the page may go.
 */
export async function mayLeave(way: Way): Promise<boolean> {
  if (!asking) {
    const field = document.activeElement;
    const failures = workFailures();
    if (workUnderWay()) await hold(way);
    const lost = (await flushAll(`${WAYS[way].next} when that is done.`)).filter(({ keptAt }) => keptAt === undefined);
    if (workFailures() > failures) return false;
    if (!lost.length || !dialogs) return true;
    asking ??= dialogs.confirm(lossQuestion(lost, way)).then((isGivenUp) => {
      asking = undefined;
      if (!isGivenUp && field instanceof HTMLElement) field.focus({ preventScroll: true });
      return isGivenUp;
    });
  }
  await hold(way); // no time limit answers for the writer
  return asking;
}

async function hold(way: Way): Promise<void> {
  if (way === 'close') await ipcInvoke('app:holdClose').catch(() => {});
}

function lossQuestion(lost: readonly Unsaved[], way: Way): ConfirmOptions {
  const { doing, button } = WAYS[way];
  const list = [...new Set(lost.map(({ what }) => `• ${what}`))].join('\n');
  return {
    title: 'Not everything is saved',
    message: `Only this window has:\n${list}\n\nIf you ${doing} now, it is lost. If you stay, you can still save it or copy it somewhere safe.`,
    confirmLabel: button,
    cancelLabel: 'Stay',
    danger: true,
    defaultCancel: true,
  };
}
