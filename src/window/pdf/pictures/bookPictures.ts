import { pictureMode, pictureSettings } from '../../../shared/book/pdfOptions/index.ts';
import type { PdfOptions, PictureResolution } from '../../../shared/book/types.ts';
import type { ExportPictures } from '../../../shared/export/types.ts';
import type { ipcInvoke } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';

const PREVIEW_DELAY = 150;
const RESOLUTION_DELAY = 600;

export type FoundPicture = ExportPictures['pictures'][number];

interface PicturesView {
  /** None while they are looked up. */
  pictures?: readonly FoundPicture[];
  selected?: string | undefined;
  /** The selected picture as it is, and as it prints in black and white. */
  preview?: { src: string; before: string; after: string } | undefined;
  /** None while they are worked out. */
  resolutions?: readonly PictureResolution[] | undefined;
}

/** A book's pictures as the print PDF will have them. What it asks for follows the options; late answers are dropped. */
export class BookPictures extends Viewed<PicturesView> {
  readonly #bookId: string;
  readonly #request: typeof ipcInvoke;
  #options: PdfOptions;
  #previewed = '';
  #measured = '';
  #previewTimer: ReturnType<typeof setTimeout> | undefined;
  #measureTimer: ReturnType<typeof setTimeout> | undefined;
  #hasLeft = false;

  constructor(bookId: string, options: PdfOptions, request: typeof ipcInvoke) {
    super({});
    this.#bookId = bookId;
    this.#options = options;
    this.#request = request;
  }

  async load(): Promise<void> {
    this.#hasLeft = false;
    const found = await this.#request('export:pictures', this.#bookId).then(
      ({ pictures }) => pictures.filter((picture) => picture.found),
      () => [],
    );
    if (this.#hasLeft) return;
    this.show({ pictures: found, selected: this.getView().selected ?? found[0]?.src });
    this.follow(this.#options);
  }

  readonly select = (src: string): void => {
    this.show({ selected: src });
    this.follow(this.#options);
  };

  /** The options are others now. */
  follow(options: PdfOptions): void {
    this.#options = options;
    if (!this.getView().pictures?.length) return;
    this.#preview();
    this.#measure();
  }

  #preview(): void {
    const { selected } = this.getView();
    if (!selected || pictureMode(this.#options) !== 'gray') return;
    const tone = pictureSettings(this.#options, selected);
    const key = JSON.stringify([selected, tone]);
    if (key === this.#previewed) return;
    this.#previewed = key;
    clearTimeout(this.#previewTimer);
    this.#previewTimer = setTimeout(async () => {
      const preview = await this.#request('pdf:picturePreview', this.#bookId, selected, tone).catch(() => undefined);
      if (preview && key === this.#previewed && !this.#hasLeft) this.show({ preview: { src: selected, ...preview } });
    }, PREVIEW_DELAY);
  }

  /** How sharp a picture prints depends on the page, not on its tones. */
  #measure(): void {
    const { pictures: _, ...page } = this.#options;
    const key = JSON.stringify(page);
    if (key === this.#measured) return;
    this.#measured = key;
    this.show({ resolutions: undefined });
    clearTimeout(this.#measureTimer);
    this.#measureTimer = setTimeout(async () => {
      const { pictures } = await this.#request('pdf:pictureResolution', this.#bookId, this.#options).catch(() => ({
        pictures: [],
      }));
      if (key === this.#measured && !this.#hasLeft) this.show({ resolutions: pictures });
    }, RESOLUTION_DELAY);
  }

  leave(): void {
    this.#hasLeft = true;
    this.#previewed = '';
    this.#measured = '';
    clearTimeout(this.#previewTimer);
    clearTimeout(this.#measureTimer);
  }
}

/**
 * The options with other values for one picture. Values that say the same as the book's own go, and a picture without any
 * has no entry.
 */
export function adjustPicture(
  o: PdfOptions,
  src: string,
  changes: Partial<PdfOptions['pictures']['each'][string]>,
): PdfOptions {
  const { [src]: before, ...others } = o.pictures.each;
  const { brightness, contrast, auto } = { ...before, ...changes };
  const own = {
    ...(brightness && { brightness }),
    ...(contrast && { contrast }),
    ...(auto !== undefined && auto !== (o.pictures.auto !== false) && { auto }),
  };
  const each = Object.keys(own).length ? { ...others, [src]: own } : others;
  return { ...o, pictures: { ...o.pictures, each } };
}
