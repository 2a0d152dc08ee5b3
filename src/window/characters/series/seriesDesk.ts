import { SHARE_WARNING } from '../../../shared/book/series.ts';
import type { SeriesNumbering } from '../../../shared/book/types.ts';
import type { SetBook, SettingsPatch, SuggestedSeries } from '../../../shared/characters/answers.ts';
import type { BookSummary } from '../../../shared/library/types.ts';
import { IpcError, type ipcInvoke, messageOf } from '../../app/request.ts';
import type { DialogService } from '../../kit/dialogService.ts';
import type { Toast } from '../../kit/toast.ts';
import { Viewed } from '../../kit/viewed.ts';
import { bookNumberOrder, leaveSeriesMessage, type Series, sharedContentText } from './seriesTexts.ts';

/** A book whose characters are to be joined with those of a series. */
interface Merge {
  bookId: string;
  seriesId: string;
}

export interface SeriesView {
  isLoaded: boolean;
  series: readonly Series[];
  /** Why series that are there cannot be shown. */
  faults: readonly string[];
  /** Names that were typed in the details of books, and that no series has yet. */
  suggested: readonly SuggestedSeries[];
  /** All books on the shelf. */
  books: readonly BookSummary[];
  /** The series that is being managed; empty for none. */
  selectedId: string;
  /** Reviewed one after the other. */
  merges: readonly Merge[];
}

/** Where the writer wants a book to be. */
export type SeriesChoice =
  { kind: 'none' | 'new' } | { kind: 'series'; id: string } | { kind: 'suggested'; name: string };

export type CastSettingsPatch = Omit<SettingsPatch, 'ignoredNames'>;

interface SeriesTools {
  /** The book that the series are looked at for, if it is one. */
  bookId: string | undefined;
  request: typeof ipcInvoke;
  dialogs: Pick<DialogService, 'confirm' | 'prompt'>;
  toast: Toast;
  /** The rest of the window is to follow. */
  onChanged: () => Promise<unknown>;
}

/** The series of the bookshelf, as the writer forms them. */
export class SeriesDesk extends Viewed<SeriesView> {
  readonly #tools: SeriesTools;
  /** Changes wait for each other: each begins with what the one before has left. */
  #last: Promise<boolean> = Promise.resolve(true);

  constructor(tools: SeriesTools) {
    super({
      isLoaded: false,
      series: [],
      faults: [],
      suggested: [],
      books: [],
      selectedId: '',
      merges: [],
    });
    this.#tools = tools;
  }

  async load(): Promise<readonly Series[]> {
    const { request, bookId } = this.#tools;
    const [infos, suggested, { active }] = await Promise.all([
      request('series:list'),
      request('series:suggested'),
      request('library:list'),
    ]);
    const series = infos.filter((info) => info.broken === undefined);
    const faults = infos.flatMap(({ broken }) => broken ?? []);
    const books = active.filter((book) => book.broken === undefined);
    const { selectedId } = this.getView();
    const own = series.find(({ books }) => books.some(({ id }) => id === bookId));
    const selected = series.find(({ id }) => id === selectedId) ?? own ?? series[0];
    this.show({ isLoaded: true, series, faults, suggested, books, selectedId: selected?.id ?? '' });
    return series;
  }

  async #refresh(): Promise<readonly Series[]> {
    const series = await this.load();
    await this.#tools.onChanged();
    return series;
  }

  /**
   * Answers whether it went well. A failure is said, and may have come in the middle: what holds now is shown. Nothing is
   * disabled meanwhile: a press or a letter that comes while another change takes its time would be lost.
   */
  #change(step: () => Promise<unknown>): Promise<boolean> {
    const change = this.#last.then(async () => {
      try {
        await step();
        return true;
      } catch (error) {
        this.#tools.toast(messageOf(error), { kind: 'error' });
        await this.#refresh().catch(() => {});
        return false;
      } finally {
        if (this.#last === change) this.#last = Promise.resolve(true);
      }
    });
    this.#last = change;
    return change;
  }

  /** Changes the series that is selected now, as it is when its turn comes. */
  #changeSelected(step: (selected: Series) => Promise<unknown>): Promise<boolean> {
    const { selectedId } = this.getView();
    return this.#change(async () => {
      const selected = this.getView().series.find(({ id }) => id === selectedId);
      if (selected) await step(selected);
    });
  }

  /** Waits for what is under way; answers whether that went well. */
  readonly settled = (): Promise<boolean> => this.#last;

  readonly select = (selectedId: string): void => this.show({ selectedId });

  get selected(): Series | undefined {
    const { series, selectedId } = this.getView();
    return series.find(({ id }) => id === selectedId);
  }

  /** The series of the book that they are looked at for. */
  get bookSeries(): Series | undefined {
    const { bookId } = this.#tools;
    return this.getView().series.find(({ books }) => books.some(({ id }) => id === bookId));
  }

  /** What the selected series will be in a moment, so that a control does not jump back until then. */
  #expect(change: Partial<Series>): void {
    const { series, selectedId } = this.getView();
    this.show({ series: series.map((one) => (one.id === selectedId ? { ...one, ...change } : one)) });
  }

  // Books

  /** False when the book's own characters have to be merged first: the review of that puts it into the series. */
  async #add(bookId: string, seriesId: string): Promise<boolean> {
    try {
      await this.#tools.request('series:addBook', bookId, seriesId);
      return true;
    } catch (error) {
      if (!(error instanceof IpcError) || error.code !== 'NEEDS_MERGE') throw error;
      this.show({ merges: [...this.getView().merges, { bookId, seriesId }] });
      return false;
    }
  }

  /** Answers whether the writer let the book go. */
  async #takeOut({ id, title, pendingMerge }: SetBook, series: Series): Promise<boolean> {
    const { dialogs, request } = this.#tools;
    const sharedCharacters = series.sharedCharacters && !pendingMerge; // else it leaves with characters of its own
    const isSure = await dialogs.confirm({
      title: `Take “${title}” out of ${series.name}?`,
      message: leaveSeriesMessage({ ...series, sharedCharacters }, title),
      confirmLabel: 'Take it out',
      danger: sharedCharacters || series.sharedDictionary,
    });
    if (isSure) await request('series:removeBook', id, series.id);
    return isSure;
  }

  readonly placeBook = (choice: SeriesChoice) => this.#change(() => this.#place(choice));

  async #place(choice: SeriesChoice): Promise<void> {
    const { bookId = '', request } = this.#tools;
    const { bookSeries: current } = this;
    if (choice.kind === 'none' ? !current : choice.kind === 'series' && choice.id === current?.id) return;
    const name = choice.kind === 'suggested' ? choice.name : choice.kind === 'new' ? await this.#askForName() : '';
    if (choice.kind === 'new' && !name) return;
    const listed = current?.books.find(({ id }) => id === bookId);
    if (current && listed && !(await this.#takeOut(listed, current))) return;
    if (choice.kind !== 'none') {
      const selectedId = choice.kind === 'series' ? choice.id : (await request('series:create', name!)).id;
      await this.#addWithOthers(bookId, selectedId, choice);
      this.show({ selectedId });
    }
    await this.#refresh();
  }

  /** Books in whose details the same series was typed come along, in the order of their numbers. */
  async #addWithOthers(bookId: string, seriesId: string, choice: SeriesChoice): Promise<void> {
    const { suggested } = this.getView();
    const typed = choice.kind === 'suggested' ? (suggested.find(({ name }) => name === choice.name)?.books ?? []) : [];
    const own = typed.find(({ id }) => id === bookId) ?? { number: '' };
    const others = typed.filter(({ id }) => id !== bookId).toSorted(bookNumberOrder);
    const addOthers = async (isBefore: boolean) => {
      for (const other of others)
        if (bookNumberOrder(other, own) < 0 === isBefore)
          await this.#tools.request('series:addBook', other.id, seriesId).catch(() => {}); // it can be added by hand
    };
    await addOthers(true);
    await this.#add(bookId, seriesId);
    await addOthers(false);
  }

  readonly addBook = (bookId: string) =>
    this.#changeSelected(async ({ id }) => {
      if (await this.#add(bookId, id)) await this.#refresh();
    });

  readonly takeOut = (book: SetBook) =>
    this.#changeSelected(async (selected) => {
      if (await this.#takeOut(book, selected)) await this.#refresh();
    });

  /** Puts a book one place up or down. */
  readonly move = (bookId: string, by: -1 | 1) =>
    this.#changeSelected(async (selected) => {
      const { books } = selected;
      const from = books.findIndex((book) => book.id === bookId);
      const [book, neighbour] = [books[from], books[from + by]];
      if (!book || !neighbour) return;
      const ordered = books.with(from, neighbour).with(from + by, book);
      this.#expect({ books: ordered });
      await this.#tools.request(
        'series:order',
        selected.id,
        ordered.map(({ id }) => id),
      );
      await this.#refresh();
    });

  /** With an error, the number is none, and nothing is saved. */
  readonly setNumber = async (bookId: string, number: string, error?: string): Promise<boolean> => {
    if (error) this.#tools.toast(error, { kind: 'error' });
    return (
      !error &&
      this.#change(async () => {
        await this.#tools.request('series:setNumber', bookId, number);
        await this.#refresh();
      })
    );
  };

  // Series

  #askForName(): Promise<string | null> {
    return this.#tools.dialogs.prompt({ title: 'New series', label: 'Series name', confirmLabel: 'Create' });
  }

  readonly create = () =>
    this.#change(async () => {
      const name = await this.#askForName();
      if (!name) return;
      const { id } = await this.#tools.request('series:create', name);
      this.show({ selectedId: id });
      await this.#refresh();
    });

  readonly rename = () =>
    this.#changeSelected(async (selected) => {
      const { dialogs, request, toast } = this.#tools;
      const question = { title: 'Rename series', label: 'Series name', confirmLabel: 'Rename' };
      const name = await dialogs.prompt({ ...question, value: selected.name });
      if (!name || name === selected.name) return;
      const { failed } = await request('series:rename', selected.id, name);
      if (failed.length)
        toast(`Not updated, because they couldn’t be changed: ${failed.join(', ')}.`, { kind: 'error', timeout: 0 });
      await this.#refresh();
    });

  readonly delete = () =>
    this.#changeSelected(async (selected) => {
      const shared = sharedContentText(selected);
      const isSure = await this.#tools.dialogs.confirm({
        title: `Delete the series ${selected.name}?`,
        message: shared
          ? `The series’ shared ${shared} are deleted with it (they go to the Recycle Bin).`
          : 'Nothing is shared in it, so nothing else is deleted.',
        confirmLabel: 'Delete series',
        danger: true,
      });
      if (!isSure) return;
      await this.#tools.request('series:delete', selected.id);
      this.show({ selectedId: '' });
      await this.#refresh();
    });

  readonly setNumbering = (numbering: Partial<SeriesNumbering>) =>
    this.#changeSelected(async (selected) => {
      this.#expect({ numbering: { ...selected.numbering, ...numbering } });
      await this.#tools.request('series:numbering', selected.id, numbering);
      await this.#refresh();
    });

  readonly share = (what: 'characters' | 'dictionary') =>
    this.#changeSelected(async (selected) => {
      const isCast = what === 'characters';
      const isSure = await this.#tools.dialogs.confirm({
        title: isCast ? `Share characters across ${selected.name}?` : `Share one dictionary across ${selected.name}?`,
        message: SHARE_WARNING[what],
        confirmLabel: isCast ? 'Share characters' : 'Share the dictionary',
        danger: true,
      });
      if (!isSure) return;
      await this.#tools.request('series:share', selected.id, { [what]: true });
      const shared = (await this.#refresh()).find(({ id }) => id === selected.id);
      if (isCast) for (const book of shared?.books ?? []) if (book.present && book.pendingMerge) this.merge(book.id);
    });

  /** Settings of the cast that the selected series shares. */
  readonly changeSettings = (patch: CastSettingsPatch) =>
    this.#changeSelected(async (selected) => {
      this.#expect({
        profiles: { ...selected.profiles, ...patch.profiles },
        portraitStyle: { ...selected.portraitStyle, ...patch.portraitStyle },
      });
      await this.#tools.request('characters:settings', { kind: 'series', id: selected.id }, patch);
      await this.#refresh();
    });

  // Merging the characters of its books

  /** Has the characters of a book reviewed, behind those that wait already. */
  readonly merge = (bookId: string): void => {
    const { merges, selectedId } = this.getView();
    this.show({ merges: [...merges, { bookId, seriesId: selectedId }] });
  };

  readonly finishMerge = () => {
    this.show({ merges: this.getView().merges.slice(1) });
    return this.#change(() => this.#refresh());
  };

  /** The others are not reviewed either. */
  readonly cancelMerges = (): void => this.show({ merges: [] });
}
