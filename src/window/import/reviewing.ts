import { convertDateEntries, DATE_ENTRY_MIN, scanDateEntries } from '../../shared/book/dateEntries.ts';
import type { ChosenPictures, ImportAnalysis, ImportPictureView, ReviewedSection } from '../../shared/import/types.ts';
import { countOf } from '../app/format.ts';
import { Viewed } from '../kit/viewed.ts';
import { type ImportKind, kindOf, type ReviewRow, withKind } from './reviewRows.ts';

export type PictureMode = 'all' | 'choose' | 'none';

/** What the writer decides for the whole manuscript. */
export interface ReviewChoices {
  pictureMode: PictureMode;
  /** The pictures ticked, for the mode "choose". */
  chosen: ReadonlySet<string>;
  /** Italic paragraphs under pictures become their captions. */
  italicCaptions: boolean;
  /** Paragraphs that are only a date become subheadings. */
  dateHeadings: boolean;
  /** Day lines that repeat a date go. */
  dateRepeats: boolean;
}

export interface ReviewView extends ReviewChoices {
  /** None until a manuscript has been read. */
  analysis?: ImportAnalysis;
  rows: readonly ReviewRow[];
}

/** The dates with which the entries of a diary begin. */
export interface FoundDates {
  dates: number;
  repeats: number;
  sampleDate: string;
  sampleRepeat: string;
}

const OPENING_PAGES = 'Opening pages';

/** A manuscript under review: what was found in it, and what the writer has corrected. */
export class Reviewing extends Viewed<ReviewView> {
  /** By the ids of the sections, whose text never changes here. */
  #scans: ReadonlyMap<string, ReturnType<typeof scanDateEntries>> = new Map();
  #found = this.getView();

  constructor() {
    super({
      ...{ rows: [], pictureMode: 'all', chosen: new Set() },
      ...{ italicCaptions: true, dateHeadings: true, dateRepeats: false },
    });
  }

  load(analysis: ImportAnalysis): void {
    this.#scans = new Map(analysis.sections.filter(({ md }) => md).map(({ id, md }) => [id, scanDateEntries(md)]));
    this.show({
      analysis,
      rows: analysis.sections.map((section) => ({ numbering: 'global', ...section })),
      chosen: new Set(storable(analysis.images).map(({ id }) => id)),
    });
    this.#found = this.getView();
  }

  /** Whether the writer has corrected a section or picked pictures. Who only looks at the pictures has done nothing yet. */
  get isCorrected(): boolean {
    const { rows, chosen } = this.getView();
    return rows !== this.#found.rows || chosen !== this.#found.chosen;
  }

  readonly choose = (choices: Partial<ReviewChoices>): void => this.show(choices);

  readonly setKind = (id: string, kind: ImportKind): void => this.#change(id, (row) => withKind(row, kind));
  readonly setTitle = (id: string, title: string): void => this.#change(id, (row) => ({ ...row, title }));
  readonly setNumbering = (id: string, numbering: ReviewRow['numbering']): void =>
    this.#change(id, (row) => ({ ...row, numbering }));

  #change(id: string, change: (row: ReviewRow) => ReviewRow): void {
    this.show({ rows: this.getView().rows.map((row) => (row.id === id ? change(row) : row)) });
  }

  /** Imports the skipped sections that hold pictures after all. */
  readonly importPictureSections = (): void => {
    const { rows, analysis } = this.getView();
    const ids = new Set(skippedPictures(rows, analysis?.images ?? []).map(({ sectionId }) => sectionId));
    this.show({
      rows: rows.map((row) => (ids.has(row.id) ? { ...row, kind: 'front', title: row.title || OPENING_PAGES } : row)),
    });
  };

  /** None while there are too few for a diary. */
  readonly findDates = (rows: readonly ReviewRow[]): FoundDates | undefined => {
    const scans = rows.flatMap(({ id, kind }) => (kind === 'skip' ? [] : (this.#scans.get(id) ?? [])));
    const [dates, repeats] = [scans.flatMap((scan) => scan.dates), scans.flatMap((scan) => scan.repeats)];
    if (dates.length < DATE_ENTRY_MIN) return;
    return {
      dates: dates.length,
      repeats: repeats.length,
      sampleDate: dates[0]!.text,
      sampleRepeat: repeats[0]?.text ?? '',
    };
  };

  /** The sections and pictures as the main process makes them into a book. */
  request(): { sections: ReviewedSection[]; images: ChosenPictures } {
    const { analysis, rows, pictureMode, chosen, italicCaptions, dateHeadings, dateRepeats } = this.getView();
    const hasCaptionsAsText = !italicCaptions || pictureMode === 'none';
    const makesHeadings = dateHeadings && this.findDates(rows) !== undefined;
    const sections = rows.map((row) => {
      const { kind, title, md, mdTextCaptions, headingMd, numbering } = row;
      const text = (hasCaptionsAsText && mdTextCaptions) || md;
      return {
        ...{ kind, title, headingMd, numbering },
        md: makesHeadings ? convertDateEntries(text, { removeRepeats: dateRepeats }).md : text,
        ...(kindOf(row) === 'unnumbered' && { noNumber: true as const }),
      };
    });
    const keep = pictureMode === 'none' ? [] : storable(analysis?.images ?? []).map(({ id }) => id);
    return {
      sections,
      images: {
        token: analysis?.imageToken ?? '',
        keep: pictureMode === 'choose' ? keep.filter((id) => chosen.has(id)) : keep,
      },
    };
  }
}

/** The pictures that a book can hold. */
export const storable = (pictures: readonly ImportPictureView[]): ImportPictureView[] =>
  pictures.filter(({ supported }) => supported);

/** What becomes of the pictures when all are to be imported; empty when none will be. */
export function addedText(rows: readonly ReviewRow[], pictures: readonly ImportPictureView[]): string {
  const found = storable(pictures).length;
  const added = found - skippedPictures(rows, pictures).length;
  const which = added === found ? `All ${countOf(found, 'picture')}` : `${added} of ${countOf(found, 'picture')}`;
  return added ? `${which} will be added where they appear, with their captions.` : '';
}

/** The pictures that would stay behind with the section that they stand in. */
export function skippedPictures(
  rows: readonly ReviewRow[],
  pictures: readonly ImportPictureView[],
): ImportPictureView[] {
  const skipped = new Set(rows.filter(({ kind }) => kind === 'skip').map(({ id }) => id));
  return storable(pictures).filter(({ sectionId }) => skipped.has(sectionId));
}
