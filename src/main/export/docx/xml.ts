import type { Run } from '../../../shared/book/types.ts';
import { isRightToLeft } from '../../pdf/direction.ts';
import { escapeXml } from '../../xml.ts';

/** The small parts that everything in a Word document is written with. Properties stand in the standard's order. */

export const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';

const FORMATS = 'http://schemas.openxmlformats.org';
export const NAMESPACES = {
  w: `${FORMATS}/wordprocessingml/2006/main`,
  r: `${FORMATS}/officeDocument/2006/relationships`,
  wp: `${FORMATS}/drawingml/2006/wordprocessingDrawing`,
  a: `${FORMATS}/drawingml/2006/main`,
  pic: `${FORMATS}/drawingml/2006/picture`,
} as const;

export const declare = (...prefixes: (keyof typeof NAMESPACES)[]): string =>
  prefixes.map((prefix) => ` xmlns:${prefix}="${NAMESPACES[prefix]}"`).join('');

/** Letters in half-points. */
export const size = (halfPoints: number): string => `<w:sz w:val="${halfPoints}"/><w:szCs w:val="${halfPoints}"/>`;

const words = (text: string): string => `<w:t xml:space="preserve">${escapeXml(text.replaceAll('\t', ' '))}</w:t>`;

export const textRun = (text: string, properties = ''): string =>
  `<w:r>${properties && `<w:rPr>${properties}</w:rPr>`}${words(text)}</w:r>`;

/** One run as Word has it; `extra` are properties that the caller adds. */
export function runXml(run: Run, extra = '', isFromRight = false): string {
  if (run.br) return '<w:r><w:br/></w:r>';
  if (run.text === undefined) return '';
  const { b, i, s, sup, sub } = run;
  const properties = [
    b && '<w:b/><w:bCs/>',
    i && '<w:i/>',
    i && (isFromRight || isRightToLeft(run.text)) && '<w:iCs/>', // Word's own italics for Hebrew and Arabic
    s && '<w:strike/>',
    extra,
    (sup || sub) && `<w:vertAlign w:val="${sup ? 'superscript' : 'subscript'}"/>`,
    isFromRight && '<w:rtl/>',
  ];
  return textRun(run.text, properties.filter(Boolean).join(''));
}

interface ParagraphProperties {
  style?: string;
  keepNext?: boolean;
  /** Read from right to left. */
  isFromRight?: boolean;
  /** Twips above and below. */
  spacing?: readonly [before: number, after: number];
  indent?: string;
  align?: 'left' | 'right' | 'center';
}

export function paragraph(
  content: string,
  { style, keepNext, isFromRight, spacing, indent, align }: ParagraphProperties = {},
): string {
  const properties = [
    style && `<w:pStyle w:val="${style}"/>`,
    keepNext && '<w:keepNext/>',
    isFromRight && '<w:bidi/>',
    spacing && `<w:spacing w:before="${spacing[0]}" w:after="${spacing[1]}"/>`,
    indent && `<w:ind ${indent}/>`,
    align && `<w:jc w:val="${align}"/>`,
  ];
  const written = properties.filter(Boolean).join('');
  return `<w:p>${written && `<w:pPr>${written}</w:pPr>`}${content}</w:p>`;
}
