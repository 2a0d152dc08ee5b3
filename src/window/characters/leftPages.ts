import { registerFlush, settlesInTime, trackSave } from '../app/flush.ts';
import type { PageSaving } from './pageSaving.ts';

type LeftPage = Pick<PageSaving, 'getView' | 'save' | 'keepUnsaved' | 'flush'>;

/** The pages that were left before all that was typed in them was in their files: who comes back finds it there. */
const left = new Map<string, { page: LeftPage; answered: () => void }>();

/** The page of a file as it was left; none when the file has all of it. */
export const leftPage = (file: string): LeftPage | undefined => left.get(file)?.page;

/** The page is shown again, and answers for its text itself. */
export function releaseLeftPage(file: string): void {
  left.get(file)?.answered();
  left.delete(file);
}

/** Saves a page that goes from the screen, or keeps its text elsewhere. */
export function leavePage(file: string, page: LeftPage): void {
  const entry = { page, answered: registerFlush(page.flush) };
  left.set(file, entry);
  const isLeft = () => left.get(file) === entry;
  const save = async () => {
    await settlesInTime(page.save({ isLast: true }));
    if (isLeft() && !(await page.keepUnsaved()).length && isLeft()) releaseLeftPage(file);
  };
  void trackSave(save());
}
