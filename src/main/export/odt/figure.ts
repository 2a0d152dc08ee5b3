import { figureBox, rotationBeforeFlip } from '../../../shared/book/images/index.ts';
import type { CaptionStyle, Figure } from '../../../shared/book/types.ts';
import { escapeXml } from '../../xml.ts';
import { isWrapped } from '../figures.ts';
import type { LoadedPicture } from '../loadPictures.ts';
import { attributes, letters, textXml } from './xml.ts';

/** A picture in its line, or in a text frame that holds its caption, too, and has the text around it. */

const LEAST_FRAME = 0.5;

const inches = (length: number): string => `${length.toFixed(4)}in`;

export const imageXml = (name: string, description: string): string =>
  `<draw:image xlink:href="${name}" xlink:type="simple" xlink:show="embed" xlink:actuate="onLoad"/>` +
  `${description && `<svg:desc>${escapeXml(description)}</svg:desc>`}`;

/** Turns a frame about its top left corner, and moves it back into the box that it then needs. */
function turned(rotation: number, w: number, h: number, boxH: number): string | undefined {
  if (!rotation) return undefined;
  const a = (-rotation * Math.PI) / 180; // angles run the other way there
  const [cos, sin] = [Math.cos(a), Math.sin(a)];
  const corners = [
    [0, 0],
    [w, 0],
    [0, h],
    [w, h],
  ].map(([x, y]) => [x! * cos + y! * sin, -x! * sin + y! * cos] as const);
  const minX = Math.min(...corners.map(([x]) => x));
  const minY = Math.min(...corners.map(([, y]) => y));
  return `rotate (${a.toFixed(6)}) translate (${inches(-minX)} ${inches(-minY - (boxH - h) / 2)})`;
}

interface FigureXml {
  frame: string;
  /** The paragraph under the picture; empty for one whose frame holds it. */
  caption: string;
  styles: [name: string, xml: string][];
}

/** The frame of the `n`th picture of the document, whose file lies at `href`. */
export function figureXml(fig: Figure, pic: LoadedPicture, href: string, n: number, textWidth: number): FigureXml {
  const { w, h, boxW, boxH } = figureBox((textWidth * fig.width) / 100, pic.w, pic.h, fig.rotate);
  const inner = attributes({
    'draw:style-name': `fr_img${n}`,
    'draw:name': `Picture ${n}`,
    'text:anchor-type': 'as-char',
    'svg:width': inches(w),
    'svg:height': inches(h),
    'draw:transform': turned(rotationBeforeFlip(fig), w, h, boxH),
    'draw:z-index': n,
  });
  const picture = `<draw:frame${inner}>${imageXml(href, fig.caption)}</draw:frame>`;
  const caption = fig.caption && `<text:p text:style-name="P_cap">${textXml(fig.caption)}</text:p>`;
  const pictureStyle = style(`fr_img${n}`, pictureProperties(fig));
  // In a frame of its own a picture would not keep the place that the text leaves for it.
  if (!isWrapped(fig)) return { frame: picture, caption, styles: [pictureStyle] };

  const outer = attributes({
    'draw:style-name': `fr_box${n}`,
    'draw:name': `Figure ${n}`,
    'text:anchor-type': 'paragraph',
    'svg:width': inches(Math.max(boxW, LEAST_FRAME)),
    'draw:z-index': 100 + n,
  });
  return {
    frame:
      `<draw:frame${outer}><draw:text-box fo:min-height="${inches(boxH)}"><text:p text:style-name="P_figin">` +
      `${picture}</text:p>${caption}</draw:text-box></draw:frame>`,
    caption: '',
    styles: [pictureStyle, style(`fr_box${n}`, frameProperties(fig), ' style:parent-style-name="Frame"')],
  };
}

const style = (name: string, properties: Record<string, string>, parent = ''): [name: string, xml: string] => [
  name,
  `<style:style style:name="${name}" style:family="graphic"${parent}>` +
    `<style:graphic-properties${attributes(properties)}/></style:style>`,
];

const pictureProperties = ({ flipH, flipV }: Figure): Record<string, string> => ({
  'draw:stroke': 'none',
  'draw:fill': 'none',
  'fo:clip': 'rect(0in, 0in, 0in, 0in)',
  'style:mirror': [flipH && 'horizontal', flipV && 'vertical'].filter(Boolean).join(' ') || 'none',
  'style:run-through': 'foreground',
  'style:vertical-pos': 'top',
  'style:vertical-rel': 'baseline',
  'style:horizontal-pos': 'from-left',
  'style:horizontal-rel': 'paragraph',
  'loext:allow-overlap': 'true',
  'style:flow-with-text': 'false',
});

function frameProperties(fig: Figure): Record<string, string> {
  const place: Record<string, string> =
    fig.wrap === 'left'
      ? { 'style:wrap': 'right', 'style:horizontal-pos': 'left', 'fo:margin-right': '0.2in' }
      : { 'style:wrap': 'left', 'style:horizontal-pos': 'right', 'fo:margin-left': '0.2in' };
  return {
    ...place,
    'style:horizontal-rel': 'paragraph',
    'style:vertical-pos': 'top',
    'style:vertical-rel': 'paragraph',
    'style:number-wrapped-paragraphs': 'no-limit',
    // Where the page has no room for it, it begins the next one; it would else cover what stands above.
    'style:flow-with-text': 'true',
    'fo:margin-bottom': '0.1in',
    'fo:padding': '0in',
    'fo:border': 'none',
    'draw:fill': 'none',
  };
}

const ALIGN = { left: 'start', right: 'end', center: 'center' };

/** The styles of captions, and of the paragraph that a picture stands in. */
export function captionStyles({ style, size, align }: CaptionStyle): string {
  const isItalic = style === 'italic' || style === 'boldItalic';
  const text = attributes({
    ...letters(`${size}pt`),
    'fo:font-style': isItalic ? 'italic' : 'normal',
    'fo:font-weight': (style === 'bold' || style === 'boldItalic') && 'bold',
    'fo:font-variant': style === 'smallcaps' && 'small-caps',
  });
  return (
    '<style:style style:name="P_cap" style:family="paragraph" style:parent-style-name="Caption">' +
    `<style:paragraph-properties fo:text-align="${ALIGN[align] ?? 'center'}" fo:margin-top="0.04in" fo:margin-bottom="0in"/>` +
    `<style:text-properties${text}/></style:style>` +
    '<style:style style:name="P_figin" style:family="paragraph" style:parent-style-name="Figure">' +
    '<style:paragraph-properties fo:margin-top="0in" fo:margin-bottom="0in" fo:text-align="center"/></style:style>'
  );
}
