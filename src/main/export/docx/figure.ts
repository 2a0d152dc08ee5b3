import { figureBox, rotationBeforeFlip } from '../../../shared/book/images/index.ts';
import type { CaptionStyle, Figure } from '../../../shared/book/types.ts';
import { BANNER_LOGO_NAME } from '../../../shared/brand.ts';
import { escapeXml } from '../../xml.ts';
import type { ExportBanner } from '../banner.ts';
import { isWrapped } from '../figures.ts';
import type { LoadedPicture } from '../loadPictures.ts';
import { NAMESPACES, paragraph, size, textRun } from './xml.ts';

/** Drawings count in these units, 914400 to an inch. */
const EMU = 914_400;
const emu = (inches: number): number => Math.round(inches * EMU);

/** The text width of the usual page, in inches. */
const DOC_TEXT_WIDTH_IN = 6.5;

interface Drawing {
  id: number;
  name: string;
  fileName: string;
  description: string;
  relation: string;
  /** In EMU. */
  w: number;
  h: number;
  /** How far the picture reaches beyond its frame once it is turned, to the sides and up and down. */
  overhang?: readonly [x: number, y: number];
  transform?: string;
}

const drawingRun = ({ overhang: [x, y] = [0, 0], transform = '', ...drawing }: Drawing): string => {
  const { id, name, fileName, description, relation, w, h } = drawing;
  return (
    `<w:r><w:drawing><wp:inline distT="0" distB="0" distL="0" distR="0"><wp:extent cx="${w}" cy="${h}"/>` +
    `<wp:effectExtent l="${x}" t="${y}" r="${x}" b="${y}"/>` +
    `<wp:docPr id="${id}" name="${escapeXml(name)}" descr="${escapeXml(description)}"/>` +
    '<wp:cNvGraphicFramePr><a:graphicFrameLocks noChangeAspect="1"/></wp:cNvGraphicFramePr>' +
    `<a:graphic><a:graphicData uri="${NAMESPACES.pic}"><pic:pic><pic:nvPicPr><pic:cNvPr id="${id}" name="${fileName}"/>` +
    `<pic:cNvPicPr/></pic:nvPicPr><pic:blipFill><a:blip r:embed="${relation}"/><a:stretch><a:fillRect/></a:stretch>` +
    `</pic:blipFill><pic:spPr><a:xfrm${transform}><a:off x="0" y="0"/><a:ext cx="${w}" cy="${h}"/></a:xfrm>` +
    '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData></a:graphic>' +
    '</wp:inline></w:drawing></w:r>'
  );
};

/** A picture in the line, `widthIn` inches wide. `id` tells its drawing from every other one of the document. */
function drawingXml(fig: Figure, pic: LoadedPicture, widthIn: number, id = 1000 + pic.n): string {
  const { w, h, boxW, boxH } = figureBox(widthIn, pic.w, pic.h, fig.rotate);
  const angle = ((rotationBeforeFlip(fig) % 360) + 360) % 360;
  return drawingRun({
    id,
    name: `Picture ${pic.n}`,
    fileName: `image${pic.n}`,
    description: fig.caption,
    relation: `rIdPic${pic.n}`,
    w: emu(w),
    h: emu(h),
    overhang: [emu((boxW - w) / 2), emu((boxH - h) / 2)],
    transform: [angle && ` rot="${Math.round(angle * 60_000)}"`, fig.flipH && ' flipH="1"', fig.flipV && ' flipV="1"']
      .filter(Boolean)
      .join(''),
  });
}

function captionRunProps({ style, size: points }: CaptionStyle): string {
  const isBold = style === 'bold' || style === 'boldItalic';
  const isItalic = style === 'italic' || style === 'boldItalic';
  return [
    isBold && '<w:b/><w:bCs/>',
    isItalic ? '<w:i/><w:iCs/>' : '<w:i w:val="0"/><w:iCs w:val="0"/>',
    style === 'smallcaps' && '<w:smallCaps/>',
    size(Math.round(points * 2)),
  ]
    .filter(Boolean)
    .join('');
}

/** A picture with its caption: on its own, or beside the text. */
export function figureDocxXml(
  fig: Figure,
  pic: LoadedPicture,
  cap: CaptionStyle,
  textWidthIn = DOC_TEXT_WIDTH_IN,
  id?: number,
): string {
  const width = (textWidthIn * fig.width) / 100;
  const drawing = drawingXml(fig, pic, width, id);
  const caption =
    fig.caption && paragraph(textRun(fig.caption, captionRunProps(cap)), { style: 'ImageCaption', align: cap.align });
  if (!isWrapped(fig)) {
    const style = caption ? 'CaptionedFigure' : 'Figure';
    return paragraph(drawing, { style, keepNext: true, spacing: [120, 60], align: 'center' }) + caption;
  }
  const isLeft = fig.wrap === 'left';
  const tw = Math.round(width * 1440);
  return (
    `<w:tbl><w:tblPr><w:tblpPr w:leftFromText="${isLeft ? 0 : 288}" w:rightFromText="${isLeft ? 288 : 0}" ` +
    `w:topFromText="72" w:bottomFromText="144" w:vertAnchor="text" w:horzAnchor="margin" w:tblpXSpec="${fig.wrap}" ` +
    `w:tblpY="1"/><w:tblW w:w="${tw}" w:type="dxa"/><w:tblLayout w:type="fixed"/><w:tblCellMar>` +
    '<w:left w:w="0" w:type="dxa"/><w:right w:w="0" w:type="dxa"/></w:tblCellMar></w:tblPr>' +
    `<w:tblGrid><w:gridCol w:w="${tw}"/></w:tblGrid><w:tr><w:trPr><w:cantSplit/></w:trPr><w:tc><w:tcPr><w:tcW w:w="${tw}" w:type="dxa"/></w:tcPr>` +
    paragraph(drawing, { style: 'Figure', spacing: [0, 60], align: 'center' }) +
    (caption || paragraph('', { spacing: [0, 0] })) +
    '</w:tc></w:tr></w:tbl>'
  );
}

const LOGO_INCHES = 0.24;

/** The program's mark and words, with `before` twips above them. */
export function bannerDocxXml(banner: ExportBanner, before: number): string {
  const side = emu(LOGO_INCHES);
  const logo = drawingRun({
    id: 999,
    name: BANNER_LOGO_NAME,
    fileName: 'marrowleaf-logo.png',
    description: BANNER_LOGO_NAME,
    relation: 'rIdBannerLogo',
    w: side,
    h: side,
  });
  const text = textRun(`  ${banner.text}`, `<w:color w:val="1E4F9C"/><w:position w:val="6"/>${size(18)}`);
  return paragraph(`<w:hyperlink r:id="rIdBannerLink" w:history="1">${logo}${text}</w:hyperlink>`, {
    style: 'Compact',
    spacing: [before, 0],
    align: 'center',
  });
}
