import { bookRequests } from '../../shared/channels/books.ts';
import type { Program } from '../app/program.ts';
import { type Handlers, noneBuilt } from '../app/requests.ts';

/** The bookshelf's list, books, chapters and what lies beside them. */
export const bookHandlers = ({ library, desktop }: Program): Handlers<keyof typeof bookRequests> => ({
  ...noneBuilt(bookRequests, 'This'),
  'library:list': () => library.listBooks(),
  'library:nameStatus': (title, exceptId) => library.nameStatus(title, exceptId),
  async 'library:openFolder'(id) {
    await desktop.openPath(id ? (await library.locate(id)).dir : library.root());
    return true;
  },
});
