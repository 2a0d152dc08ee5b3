import { undescribedPictures } from '../../shared/book/epubOptions.ts';
import type { EpubOptions, PdfOptions } from '../../shared/book/types.ts';
import {
  type EpubSize,
  type ExportFormat,
  type ExportPictures,
  type ExportPreview,
  type ExportRequest,
  type ExportResult,
  FORMATS,
  type SeriesPageSettings,
} from '../../shared/export/types.ts';
import type { WindowSettings } from '../../shared/settings/types.ts';
import type { Unsaved } from '../app/flush.ts';
import { type ipcInvoke, messageOf } from '../app/request.ts';
import type { Toast } from '../kit/toast.ts';
import { Viewed } from '../kit/viewed.ts';
import { pagesText, reportExport, reportExportNotices } from './notices.ts';

/** What the writer chooses in the dialog. */
interface Choices {
  format: ExportFormat;
  includeTitlePage: boolean;
  includeNotes: boolean;
  sceneBreaks: 'standard' | 'escaped';
  docPage: string;
  /** None until the writer touches it: then the saved choice holds. */
  banner?: boolean | undefined;
}

export interface ExportView extends Choices {
  /** None until the book has been read. */
  preview?: ExportPreview;
  epub?: EpubOptions;
  pdf?: PdfOptions;
  index?: ExportPreview['index'];
  /** None for a book in no series. */
  seriesPage?: SeriesPageSettings | undefined;
  /** The book's pictures, once the e-book has asked for them. */
  pictures?: ExportPictures;
  /** How large the e-book would be; none while that is worked out. */
  size?: EpubSize | undefined;
  busy?: 'export' | 'preview' | undefined;
  /** Of the PDF being built. */
  progress?: { fraction: number; stage: string | null; isCanceling: boolean } | undefined;
  /** The last preview of the PDF. */
  lastBuild?: { pages: number; gutter: number };
  /** What stands in place of the options: the question about pictures without a description, or their descriptions. */
  asks?: 'check' | 'describe' | 'describeAndExport' | undefined;
  /** A PDF whose place the writer may want to see. */
  created?: string | undefined;
}

export interface ExportTools {
  bookId: string;
  request: typeof ipcInvoke;
  toast: Toast;
  /** The settings in force at the time. */
  settings: () => WindowSettings;
  reloadSettings: () => Promise<unknown>;
  saveSettings: (changes: Partial<WindowSettings>) => Promise<unknown>;
  /** Saves the details of the copyright page; answers whether any had changed. */
  saveDetails: () => Promise<boolean>;
  /** Saves what is open; answers what could not be saved. */
  beforeExport?: (() => Promise<readonly Unsaved[]>) | undefined;
  /** Takes the result in place of the usual end. */
  onExported?: ((result: ExportResult) => void) | undefined;
  onClose: () => void;
}

/** So long the e-book's options rest before its size is worked out. */
const SETTLED_MS = 250;

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other);

/** Exports one book as the dialog's choices say. */
export class Exporting extends Viewed<ExportView> {
  readonly #tools: ExportTools;
  readonly #backupDate: string;
  #buildToken = '';
  #sizing: ReturnType<typeof setTimeout> | undefined;
  #isClosed = false;
  /** The choices that would not be lost with the dialog. */
  #kept: Partial<ExportView> = {};
  /** Complete when no size is being worked out. */
  #sized: Promise<unknown> = Promise.resolve();
  /** Complete when the book's pictures are known. */
  #reading: Promise<void> | undefined;

  constructor(tools: ExportTools, { only, backupDate = '' }: { only?: ExportFormat; backupDate?: string } = {}) {
    const { lastExportFormat, exportSceneBreaks, exportDocPage } = tools.settings();
    super({
      format: only ?? (FORMATS.includes(lastExportFormat) ? lastExportFormat : 'docx'),
      includeTitlePage: true,
      includeNotes: false,
      sceneBreaks: exportSceneBreaks,
      docPage: exportDocPage,
    });
    this.#tools = tools;
    this.#backupDate = backupDate;
  }

  /** Reads the book; the dialog closes when that fails. */
  async open(): Promise<void> {
    this.#isClosed = false;
    const { bookId, request, toast, onClose } = this.#tools;
    try {
      const preview = await request('export:preview', bookId);
      if (this.#isClosed) return;
      const draft = { ...preview.pdf.draft, mode: 'none', marks: false, notes: false } as PdfOptions['draft'];
      this.show({
        preview,
        epub: preview.epub,
        pdf: { ...preview.pdf, draft },
        index: preview.index,
        seriesPage: preview.seriesPage?.page,
      });
      this.#kept = this.#choices();
      this.#showFormat();
    } catch (error) {
      if (this.#isClosed) return;
      toast(messageOf(error), { kind: 'error' });
      onClose();
    }
  }

  /** The dialog is gone: what is still under way shows nothing any more. */
  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#sizing);
  }

  /** Everything that the writer may have changed but the format, which says how the rest is used. */
  #choices(): Partial<ExportView> {
    const { epub, pdf, seriesPage, includeTitlePage, includeNotes, sceneBreaks, docPage, banner } = this.getView();
    return { epub, pdf, seriesPage, includeTitlePage, includeNotes, sceneBreaks, docPage, banner };
  }

  /** Whether a choice would be lost if the dialog closed now. */
  get isChanged(): boolean {
    return !isSame(this.#choices(), this.#kept);
  }

  readonly choose = (choices: Partial<Choices>): void => {
    this.show(choices);
    if (choices.format) this.#showFormat();
  };

  readonly changePdf = (change: (now: PdfOptions) => PdfOptions): void => {
    const { pdf } = this.getView();
    if (pdf) this.show({ pdf: change(pdf) });
  };

  readonly setIndex = (index: ExportPreview['index']): void => this.show({ index });
  readonly setSeriesPage = (changes: Partial<SeriesPageSettings>): void => {
    const { seriesPage } = this.getView();
    if (seriesPage) this.show({ seriesPage: { ...seriesPage, ...changes } });
  };

  readonly setEpub = (epub: EpubOptions): void => {
    if (isSame(epub, this.getView().epub)) return;
    this.show({ epub });
    this.#measure();
  };

  #showFormat(): void {
    const { format, preview, pictures } = this.getView();
    if (format !== 'epub' || !preview) {
      clearTimeout(this.#sizing);
      return;
    }
    if (!pictures) this.#reading ??= this.#loadPictures();
    this.#measure();
  }

  async #loadPictures(): Promise<void> {
    const { bookId, request } = this.#tools;
    const none: ExportPictures = { pictures: [], descriptions: {} };
    this.show({ pictures: await request('export:pictures', bookId).catch(() => none) });
  }

  /**
   * Works out the e-book's size once its options have come to rest. One size after the other: the next has the pictures
   * that were made smaller for the one before.
   */
  #measure(): void {
    const { bookId, request } = this.#tools;
    clearTimeout(this.#sizing);
    this.show({ size: undefined });
    const sizing = setTimeout(async () => {
      const isWanted = () => sizing === this.#sizing && !this.#isClosed;
      await this.#sized;
      if (!isWanted()) return;
      const sized = request('export:epubSize', bookId, this.getView().epub!).catch(() => undefined);
      this.#sized = sized;
      const size = await sized;
      if (isWanted()) this.show({ size });
    }, SETTLED_MS);
    this.#sizing = sizing;
  }

  /** Progress of some book's PDF. */
  readonly takeProgress = ({ id, fraction, stage }: { id: string; fraction: number; stage: string | null }): void => {
    const { busy, progress } = this.getView();
    if (id === this.#tools.bookId && busy)
      this.show({ progress: { isCanceling: progress?.isCanceling ?? false, fraction, stage: stage ?? 'layout' } });
  };

  readonly cancelBuild = (): void => {
    const { progress, busy } = this.getView();
    if (!busy || progress?.isCanceling) return;
    this.show({ progress: { fraction: 0, stage: null, ...progress, isCanceling: true } });
    void this.#tools.request('export:cancel', this.#tools.bookId, this.#buildToken).catch(() => {});
  };

  /** Saves what an export reads from the disk, or fails and says what is not saved. */
  async #saveFirst(): Promise<void> {
    const { bookId, request, saveDetails, beforeExport } = this.#tools;
    if (await saveDetails()) this.show({ preview: await request('export:preview', bookId) });
    const { preview, seriesPage } = this.getView();
    if (preview?.seriesPage && seriesPage && !isSame(seriesPage, preview.seriesPage.page)) {
      await request('series:page', preview.seriesPage.id, seriesPage);
      this.show({ preview: { ...preview, seriesPage: { ...preview.seriesPage, page: seriesPage } } });
    }
    const [unsaved] = (await beforeExport?.()) ?? [];
    if (unsaved)
      throw new Error(
        `Nothing was exported, because this is not saved in the book: ${unsaved.what}. Settle that on the chapter’s page first.`,
      );
  }

  /** Runs one export or preview; a failure is told, and leaves the dialog as it was. */
  async #whileBusy(busy: 'export' | 'preview', work: () => Promise<void>): Promise<void> {
    if (this.getView().busy) return;
    this.#buildToken = `${Date.now()}-${Math.random().toString(36).slice(2)}`;
    const progress = busy === 'preview' ? { fraction: 0, stage: null, isCanceling: false } : undefined;
    this.show({ busy, progress });
    try {
      await this.#saveFirst();
      await work();
    } catch (error) {
      this.#tools.toast(messageOf(error), { kind: 'error' });
    } finally {
      this.show({ busy: undefined, progress: undefined });
    }
  }

  /** Exports the book. An e-book with pictures that nobody described asks first, unless that is settled. */
  readonly run = async ({ isSettled = false } = {}): Promise<void> => {
    const { format, preview, busy } = this.getView();
    if (!preview || busy) return;
    if (format === 'epub' && !isSettled && (await this.#hasUndescribed())) {
      this.show({ asks: 'check' });
      return;
    }
    this.show({ asks: undefined });
    let result: ExportResult | undefined;
    await this.#whileBusy('export', async () => {
      const { bookId, request, toast, reloadSettings } = this.#tools;
      const answer = await request('export:run', bookId, format, this.#request());
      if (answer.canceled) return;
      result = answer;
      await reloadSettings().catch(() => {});
      reportExport(toast, format, answer, () => this.#showFile(answer.file));
    });
    if (result) this.#finish(format, result);
  };

  /** Whoever is quicker than the reading of the pictures is asked about them all the same. */
  async #hasUndescribed(): Promise<boolean> {
    if (!this.getView().pictures) {
      this.show({ busy: 'export' });
      await this.#reading;
      this.show({ busy: undefined });
    }
    const { pictures } = this.getView();
    return undescribedPictures(pictures?.pictures, pictures?.descriptions).length > 0;
  }

  #request(): ExportRequest {
    const { format, includeTitlePage, includeNotes, sceneBreaks, docPage, banner, pdf, epub } = this.getView();
    const isManuscript = format !== 'pdf' && format !== 'epub';
    return {
      buildToken: this.#buildToken,
      includeTitlePage,
      includeNotes: isManuscript && includeNotes,
      docPage,
      ...(format !== 'pdf' && { sceneBreaks }),
      ...(isManuscript && banner !== undefined && { banner }),
      ...(format === 'pdf' && pdf && { pdf }),
      ...(format === 'epub' && epub && { epub }),
      ...(this.#backupDate && { backupDate: this.#backupDate }),
    };
  }

  #finish(format: ExportFormat, result: ExportResult): void {
    const { onExported, onClose, settings } = this.#tools;
    if (onExported) {
      onExported(result);
      return;
    }
    const reveal = format === 'pdf' ? settings().pdfRevealAfterExport : 'never';
    if (reveal === 'ask') {
      this.show({ created: result.file });
      return;
    }
    if (reveal === 'always') this.#showFile(result.file);
    onClose();
  }

  #showFile(file: string): void {
    const { request, toast } = this.#tools;
    void request('shell:showItem', file).catch((error) => toast(messageOf(error), { kind: 'error' }));
  }

  /** Ends the question about the place of a new PDF. */
  readonly reveal = (isWanted: boolean, isRemembered: boolean): void => {
    const { created } = this.getView();
    const { saveSettings, onClose } = this.#tools;
    if (created && isWanted) this.#showFile(created);
    if (isRemembered) void saveSettings({ pdfRevealAfterExport: isWanted ? 'always' : 'never' }).catch(() => {});
    onClose();
  };

  /** Shows the PDF in a window of its own. */
  readonly preview = (): Promise<void> =>
    this.#whileBusy('preview', async () => {
      const { bookId, request, toast } = this.#tools;
      const { pdf, seriesPage } = this.getView();
      const built = await request('export:pdfPreview', bookId, pdf!, this.#buildToken);
      this.#kept = { ...this.#kept, pdf, seriesPage }; // the book has them now
      if ('canceled' in built) return;
      this.show({ lastBuild: { pages: built.pages, gutter: built.gutter } });
      toast(`Preview: ${pagesText({ ...built, indexEntries: 0 })}.`);
      reportExportNotices(toast, built);
    });

  // The descriptions of pictures

  readonly describe = (): void => this.show({ asks: 'describe' });
  readonly describeAndExport = (): void => this.show({ asks: 'describeAndExport' });
  readonly backToOptions = (): void => this.show({ asks: undefined });

  readonly takeDescriptions = (descriptions: Record<string, string>): void => {
    const { pictures, asks } = this.getView();
    this.show({ pictures: { pictures: [], ...pictures, descriptions }, asks: undefined });
    if (asks === 'describeAndExport') void this.run({ isSettled: true });
    else this.#measure();
  };
}
