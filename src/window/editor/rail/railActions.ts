import type { ChapterEntry, PartEntry } from '../../../shared/book/types.ts';
import { countOf } from '../../app/format.ts';
import type { DialogService } from '../../kit/dialogService.ts';
import type { Toast } from '../../kit/toast.ts';
import type { BookSession } from '../bookSession.ts';
import { PRINTED_LINE } from '../printedLines.ts';

const PAGE_EXAMPLES = { front: 'Translator’s Note', back: 'Timeline' };

/** What the writer does to the chapter tree and is asked about before. */
export class RailActions {
  readonly session: BookSession;
  readonly #dialogs: DialogService;
  readonly #toast: Toast;

  constructor(session: BookSession, dialogs: DialogService, toast: Toast) {
    this.session = session;
    this.#dialogs = dialogs;
    this.#toast = toast;
  }

  /** Adds a page of the writer's own to the front or back matter. */
  async addPage(section: 'front' | 'back'): Promise<void> {
    const title = await this.#dialogs.prompt({
      title: `New ${section} matter page`,
      label: 'Title (optional)',
      placeholder: `Such as ${PAGE_EXAMPLES[section]}; empty for a page without a title`,
      allowEmpty: true,
      confirmLabel: 'Add',
      field: PRINTED_LINE,
    });
    if (title !== null) await this.session.addChapter(section, undefined, 'after', title);
  }

  async addPart(anchorId?: string, where: 'before' | 'after' = 'after'): Promise<void> {
    const title = await this.#dialogs.prompt({
      title: 'New part',
      label: 'Part title (optional)',
      placeholder: 'Such as The Long Winter',
      allowEmpty: true,
      confirmLabel: 'Add part',
      field: PRINTED_LINE,
    });
    if (title === null) return;
    const anchor = anchorId && { anchorId };
    const added = await this.session.applyStructureOp({
      type: 'add',
      kind: 'part',
      section: 'body',
      where,
      title,
      ...anchor,
    });
    if (added)
      this.#toast('Part added. Use "Move up/down" or "Move to" on chapters to place them in the part.', {
        kind: 'info',
      });
  }

  async rename(item: ChapterEntry | PartEntry): Promise<void> {
    const value = this.session.titleOf(item);
    const answer = await this.#dialogs.prompt({
      title: `Rename ${item.type}`,
      label: 'Title',
      value,
      allowEmpty: true,
      confirmLabel: 'Rename',
      field: PRINTED_LINE,
    });
    if (answer !== null && answer !== value) await this.session.rename(item.id, answer);
  }

  async deleteChapter({ id }: ChapterEntry): Promise<void> {
    const { labels, book } = this.session.getView();
    const words = book?.words[id];
    const size = words ? ` (${countOf(words, 'word')})` : '';
    const open = this.session.comments.getView().open.get(id) ?? 0;
    const comments = open ? `\n\nIts ${countOf(open, 'open comment')} ${open === 1 ? 'goes' : 'go'} with it.` : '';
    const isSure = await this.#dialogs.confirm({
      title: 'Delete chapter?',
      message: `Delete "${labels.get(id)?.heading ?? 'this chapter'}"${size}?\n\nThe chapter file will be moved to the Recycle Bin. Later chapters are renumbered automatically.${comments}`,
      confirmLabel: 'Delete chapter',
      danger: true,
    });
    if (isSure) await this.session.removeChapter(id);
  }

  async deletePart({ id, chapters }: PartEntry): Promise<void> {
    const count = chapters.length;
    const comments = this.session.comments.getView().open;
    const open = chapters.reduce((sum, chapter) => sum + (comments.get(chapter.id) ?? 0), 0);
    const theirs = open ? ` Their ${countOf(open, 'open comment')} ${open === 1 ? 'goes' : 'go'} with them.` : '';
    const choice = await this.#dialogs.choose({
      title: `Delete ${this.session.getView().labels.get(id)?.heading ?? 'part'}?`,
      message: count ? `This part contains ${countOf(count, 'chapter')}.` : 'This part is empty.',
      options: [
        {
          id: 'keep',
          label: 'Remove the part, keep its chapters',
          detail: 'The chapters stay in the book where the part was.',
        },
        ...(count
          ? [
              {
                id: 'all',
                label: 'Delete the part and its chapters',
                detail: `Chapter files are moved to the Recycle Bin.${theirs}`,
                danger: true,
              },
            ]
          : []),
      ],
    });
    if (choice) await this.session.removePart(id, choice === 'all' ? chapters.map((chapter) => chapter.id) : []);
  }
}
