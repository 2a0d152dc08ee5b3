import type { PdfOptions, PdfRunningOptions } from '../types.ts';
import { clamp, numberOr, positiveOr, textOf } from '../values.ts';
import { PART_JOINS } from './choices.ts';
import { DEFAULT_PDF } from './defaults.ts';

/** A part as labels and titles name it. */
export interface PartName {
  label: string;
  title: string;
}

/** A part as a running head shows it: "Part One: The Crossing", or label or title alone. */
export function partRunning(part: PartName, form: unknown = 'heading'): string {
  const label = textOf(part.label).trim();
  const title = textOf(part.title).trim();
  if (form === 'number') return label || title;
  if (form === 'title') return title || label;
  return [label, title].filter(Boolean).join(': ');
}

/** The running head "Part, chapter title"; outside a part the chapter's title alone. */
export function partChapterRunning(
  part: PartName | null | undefined,
  chapterTitle: string,
  running: Partial<PdfRunningOptions> = {},
): string {
  const { separator } = PART_JOINS.find(({ id }) => id === running.partJoin) ?? { separator: ', ' };
  return [part ? partRunning(part, running.partForm) : '', chapterTitle.trim()].filter(Boolean).join(separator);
}

/** Points a chosen size of the copyright text may have, and the automatic size as a share of the body text's. */
export const COPYRIGHT_SIZE = { min: 6, max: 16, auto: 0.8 } as const;

export const copyrightAutoSize = ({ fontSize }: Pick<PdfOptions, 'fontSize'>): number =>
  positiveOr(fontSize, DEFAULT_PDF.fontSize) * COPYRIGHT_SIZE.auto;

/** The size of the copyright text in points: the writer's within its limits, else the automatic one. */
export function copyrightSize(options: Pick<PdfOptions, 'fontSize' | 'copyrightOpts'>): number {
  const chosen = numberOr(options.copyrightOpts.size, 0);
  return chosen > 0 ? clamp(chosen, COPYRIGHT_SIZE.min, COPYRIGHT_SIZE.max) : copyrightAutoSize(options);
}

export function copyrightFontId({ copyrightOpts, font, displayFont }: PdfOptions): string {
  const chosen = copyrightOpts.font || 'body';
  if (chosen === 'body') return font;
  return chosen === 'display' ? displayFont || font : chosen;
}
