import { posix } from 'node:path';
import { clamp } from '../../../../shared/book/values.ts';
import { childOf, descendantOf, elementsOf, type XmlNode, xmlTree } from '../xmlTree.ts';

/** A picture as it stands in the text. */
export interface PlacedPicture {
  relationship: string;
  name: string;
  alt: string;
  wrap: 'none' | 'left' | 'right';
  /** Percent of the text width. */
  width: number;
}

const EMU_PER_INCH = 914_400;
/** The text width that Word pictures are taken to have been made for. */
const TEXT_WIDTH_IN = 4.5;

function widthPct(inches: number): number {
  if (!Number.isFinite(inches) || inches === 0) return 60;
  return clamp(Math.round(((inches / TEXT_WIDTH_IN) * 100) / 5) * 5, 15, 100);
}

/** Reads a picture of today's Word. */
export function readDrawing(drawing: XmlNode): PlacedPicture | null {
  const box = childOf(drawing, 'wp:inline') ?? childOf(drawing, 'wp:anchor');
  const relationship = descendantOf(box, 'a:blip')?.attributes['r:embed'];
  if (!box || !relationship) return null;
  const { name = '', descr = '' } = childOf(box, 'wp:docPr')?.attributes ?? {};
  const flows = ['wp:wrapSquare', 'wp:wrapTight', 'wp:wrapThrough'].some((wrap) => childOf(box, wrap));
  const [align] = descendantOf(childOf(box, 'wp:positionH'), 'wp:align')?.children ?? [];
  const isRight = typeof align === 'string' && /^(?:right|outside)$/i.test(align.trim());
  return {
    relationship,
    name,
    alt: descr,
    wrap: box.name === 'wp:inline' || !flows ? 'none' : isRight ? 'right' : 'left',
    width: widthPct(Number(childOf(box, 'wp:extent')?.attributes.cx) / EMU_PER_INCH),
  };
}

/** Whether a drawing is the line that Word puts across the page. */
export const isLine = (pict: XmlNode): boolean => descendantOf(pict, 'v:rect')?.attributes['o:hr'] === 't';

/** Reads a picture of older versions. */
export function readPict(pict: XmlNode): PlacedPicture | null {
  const image = descendantOf(pict, 'v:imagedata')?.attributes;
  const relationship = image?.['r:id'] ?? image?.['r:pict'];
  if (!relationship) return null;
  const style = descendantOf(pict, 'v:shape')?.attributes.style ?? '';
  const [, size, unit] = /width:\s*([\d.]+)(pt|in)/.exec(style) ?? [];
  return {
    relationship,
    name: '',
    alt: image?.['o:title'] ?? '',
    wrap: 'none',
    width: widthPct(Number(size) / (unit === 'pt' ? 72 : 1)),
  };
}

/** The pictures in the package by relationship. Those outside the document are never loaded. */
export function pictureTargets(relationships: Uint8Array | null): ReadonlyMap<string, string> {
  const targets = new Map<string, string>();
  for (const { attributes } of elementsOf(relationships ? xmlTree(relationships) : undefined)) {
    const { Id = '', Type = '', Target = '', TargetMode } = attributes;
    if (Type.endsWith('/image') && TargetMode !== 'External') targets.set(Id, posix.resolve('/word', Target).slice(1));
  }
  return targets;
}
