import { authorLine, type CopyrightDetails } from '../book/copyright.ts';
import { bookLanguage } from '../book/languages.ts';
import { partChapterRunning, partRunning } from '../book/pdfOptions/index.ts';
import type { Manifest, PdfOptions, PdfRunningOptions } from '../book/types.ts';
import { textOf } from '../book/values.ts';
import type { PageHeadings, PageKind } from './types.ts';

/** A text in the margin above or below the text block, and where along its width it stands. */
export interface MarginText {
  readonly text: string;
  readonly edge: 'top' | 'bottom';
  readonly side: 'left' | 'centre' | 'right';
}

export interface PageFurniture {
  readonly number: MarginText | undefined;
  readonly head: MarginText | undefined;
}

/** What running heads name of a book. */
export type RunningDetails = CopyrightDetails & Partial<Pick<Manifest, 'language'>>;

/** How far from the page's edge the baselines stand, as parts of the margins. */
const HEADER = 0.55;
const FOOTER = 0.45;

/** The baseline of the texts in a margin, from the page's top edge, in the unit that its measures have. */
export const marginBaseline = (
  edge: MarginText['edge'],
  { H, top, bottom }: { readonly H: number; readonly top: number; readonly bottom: number },
): number => (edge === 'top' ? HEADER * top : H - FOOTER * bottom);

/** What stands in the margins of a page besides its text: the page number `label`, unless empty, and a running head. */
export function pageFurniture(
  { folio, running }: Pick<PdfOptions, 'folio' | 'running'>,
  m: RunningDetails,
  page: PageKind & PageHeadings,
  isRecto: boolean,
  label: string,
): PageFurniture {
  const [inside, outside] = isRecto ? (['left', 'right'] as const) : (['right', 'left'] as const);
  const position = textOf(folio.position);
  const isOnTop = position.startsWith('top');
  // Nothing stands above a heading.
  const goesToFoot = isOnTop && (page.role === 'opener' || page.role === 'toc');
  const number: MarginText | undefined = label
    ? {
        text: label,
        edge: isOnTop && !goesToFoot ? 'top' : 'bottom',
        side: position.endsWith('outside') && !goesToFoot ? outside : 'centre',
      }
    : undefined;

  const text = hasRunningHead(page, running) ? runningHead(running, m, page, isRecto) : '';
  const edge = running.position === 'bottom' ? 'bottom' : 'top';
  const givesWay = number?.side === 'centre' && number.edge === edge;
  return { number, head: text ? { text, edge, side: givesWay ? inside : 'centre' } : undefined };
}

const hasRunningHead = ({ role, section }: PageKind, running: PdfRunningOptions): boolean =>
  role === 'text' &&
  running.position !== 'none' &&
  (section === 'body' || (section === 'front' && running.inFront) || (section === 'back' && running.inBack));

function runningHead(running: PdfRunningOptions, m: RunningDetails, page: PageHeadings, isRecto: boolean): string {
  const [kind, custom] = isRecto ? [running.recto, running.rectoCustom] : [running.verso, running.versoCustom];
  const text = runningText(kind, custom, m, page, running);
  return running.style === 'smallcaps' ? text.toLocaleUpperCase(bookLanguage(m)) : text;
}

/** The text of a running head, empty for none. */
export function runningText(
  kind: PdfRunningOptions['recto'],
  custom: unknown,
  m: RunningDetails,
  page: PageHeadings,
  running: Partial<PdfRunningOptions> = {},
): string {
  switch (kind) {
    case 'title':
      return textOf(m.title);
    case 'author':
      return authorLine(m);
    case 'chapter':
      return page.chapter;
    case 'part':
      return page.partInfo ? partRunning(page.partInfo, running.partForm) : page.chapter;
    case 'partChapter':
      return partChapterRunning(page.partInfo, page.chapter, running);
    case 'subheading':
      return page.sub || page.chapter;
    case 'custom':
      return textOf(custom);
    default:
      return '';
  }
}
