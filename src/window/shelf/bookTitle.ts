import type { ipcInvoke } from '../app/request.ts';

/** What is wrong with a book's title before anyone has looked for it on the bookshelf. */
export function titleFault(title: string): string | undefined {
  return /^[_.]/.test(title) ? 'Book names cannot start with "_" or ".".' : undefined;
}

/** Whether another book or folder on the bookshelf has the name that goes with a title. */
export async function isTitleTaken(request: typeof ipcInvoke, title: string, exceptId?: string): Promise<boolean> {
  const { activeId, folderTaken } = await request('library:nameStatus', title, exceptId);
  return activeId !== null || folderTaken;
}
