import { clamp } from '../../../../shared/book/values.ts';
import { childOf, descendantOf, elementsOf, type XmlNode } from '../xmlTree.ts';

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

/** The elements of a name that a graphic holds itself. What stands in its text boxes is read with their text. */
const partsOf = (node: XmlNode, name: string): XmlNode[] =>
  elementsOf(node).flatMap((child) => {
    if (child.name === 'w:txbxContent') return [];
    return child.name === name ? child : partsOf(child, name);
  });

/** Reads a graphic of today's Word: a picture, or several in a group, each as wide as its share of that. */
function readDrawing(drawing: XmlNode): PlacedPicture[] {
  const box = childOf(drawing, 'wp:inline') ?? childOf(drawing, 'wp:anchor');
  if (!box) return [];
  const { name = '', descr = '' } = childOf(box, 'wp:docPr')?.attributes ?? {};
  const flows = ['wp:wrapSquare', 'wp:wrapTight', 'wp:wrapThrough'].some((wrap) => childOf(box, wrap));
  const [align] = descendantOf(childOf(box, 'wp:positionH'), 'wp:align')?.children ?? [];
  const isRight = typeof align === 'string' && /^(?:right|outside)$/i.test(align.trim());
  const inches = Number(childOf(box, 'wp:extent')?.attributes.cx) / EMU_PER_INCH;
  const whole = Number(descendantOf(box, 'a:chExt')?.attributes.cx);
  const pictures = partsOf(box, 'pic:pic');
  return (pictures.length ? pictures : [box]).flatMap((picture) => {
    const { 'r:embed': embedded, 'r:link': linked } = partsOf(picture, 'a:blip')[0]?.attributes ?? {};
    const relationship = embedded || linked;
    if (!relationship) return [];
    const share = Number(descendantOf(childOf(picture, 'pic:spPr'), 'a:ext')?.attributes.cx) / whole;
    return {
      relationship,
      name,
      alt: descr,
      wrap: box.name === 'wp:inline' || !flows ? 'none' : isRight ? 'right' : 'left',
      width: widthPct(inches * (share > 0 && share < 1 ? share : 1)),
    };
  });
}

/** Whether a drawing is the line that Word puts across the page. */
export const isLine = (pict: XmlNode): boolean => descendantOf(pict, 'v:rect')?.attributes['o:hr'] === 't';

/** Reads a graphic of older versions. */
const readPict = (pict: XmlNode): PlacedPicture[] =>
  elementsOf(pict).flatMap((shape) => {
    if (shape.name === 'w:txbxContent') return [];
    const image = childOf(shape, 'v:imagedata')?.attributes;
    if (!image) return readPict(shape);
    const relationship = image['r:id'] ?? image['r:pict'];
    if (!relationship) return [];
    const [, size, unit] = /width:\s*([\d.]+)(pt|in)/.exec(shape.attributes.style ?? '') ?? [];
    return {
      relationship,
      name: '',
      alt: image['o:title'] ?? '',
      wrap: 'none',
      width: widthPct(Number(size) / (unit === 'pt' ? 72 : 1)),
    };
  });

/** The pictures of a graphic. */
export const picturesIn = (graphic: XmlNode): PlacedPicture[] =>
  graphic.name === 'w:drawing' ? readDrawing(graphic) : readPict(graphic);

/** Whether a graphic is a chart or a diagram, of which a document has only the data. */
export const isDrawnData = (graphic: XmlNode): boolean =>
  ['c:chart', 'dgm:relIds'].some((name) => descendantOf(graphic, name));
