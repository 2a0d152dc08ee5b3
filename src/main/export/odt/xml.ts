import type { Run, TextRun } from '../../../shared/book/types.ts';
import { escapeXml } from '../../xml.ts';

/** The small parts that everything in an OpenDocument text is written with. */

export const DECLARATION = '<?xml version="1.0" encoding="UTF-8"?>';

const OASIS = 'urn:oasis:names:tc:opendocument:xmlns';
const NAMESPACES = {
  office: `${OASIS}:office:1.0`,
  style: `${OASIS}:style:1.0`,
  text: `${OASIS}:text:1.0`,
  table: `${OASIS}:table:1.0`,
  draw: `${OASIS}:drawing:1.0`,
  fo: `${OASIS}:xsl-fo-compatible:1.0`,
  xlink: 'http://www.w3.org/1999/xlink',
  dc: 'http://purl.org/dc/elements/1.1/',
  meta: `${OASIS}:meta:1.0`,
  svg: `${OASIS}:svg-compatible:1.0`,
  loext: 'urn:org:documentfoundation:names:experimental:office:xmlns:loext:1.0',
};

/** A whole part of the package. */
export function part(name: 'document-content' | 'document-styles' | 'document-meta', content: string): string {
  const declared = Object.entries(NAMESPACES).map(([prefix, uri]) => ` xmlns:${prefix}="${uri}"`);
  return `${DECLARATION}<office:${name}${declared.join('')} office:version="1.3">${content}</office:${name}>`;
}

/** Attributes, without those that have no value. */
export const attributes = (all: Record<string, string | number | false | undefined>): string =>
  Object.entries(all)
    .filter(([, value]) => value !== false && value !== undefined)
    .map(([name, value]) => ` ${name}="${escapeXml(value)}"`)
    .join('');

/** A size of letters for every script. */
export const letters = (size: string) => ({
  'fo:font-size': size,
  'style:font-size-asian': size,
  'style:font-size-complex': size,
});

/** Words with their tabs and blanks, which would else melt into one. */
export const textXml = (text: unknown): string =>
  escapeXml(text)
    .replaceAll('\t', '<text:tab/>')
    .replace(/ {2,}/g, (blanks) => ` <text:s text:c="${blanks.length - 1}"/>`)
    .replace(/^ (?!<text:s)/, '<text:s/>');

const KEYS = ['b', 'i', 's', 'bi', 'bs', 'is', 'bis'];
const SPANS = [...KEYS, ...KEYS.flatMap((key) => [`${key}u`, `${key}d`]), 'u', 'd'];

const LETTER_PROPERTIES: Record<string, Record<string, string>> = {
  b: { 'fo:font-weight': 'bold', 'style:font-weight-asian': 'bold', 'style:font-weight-complex': 'bold' },
  i: { 'fo:font-style': 'italic', 'style:font-style-asian': 'italic', 'style:font-style-complex': 'italic' },
  s: { 'style:text-line-through-style': 'solid', 'style:text-line-through-type': 'single' },
  u: { 'style:text-position': 'super 58%' },
  d: { 'style:text-position': 'sub 58%' },
};

/** A style for each way in which a run can be formatted. */
export const spanStyles = (): string =>
  SPANS.map((key) => {
    const properties = Object.assign({}, ...[...key].map((letter) => LETTER_PROPERTIES[letter]));
    return `<style:style style:name="T_${key}" style:family="text"><style:text-properties${attributes(properties)}/></style:style>`;
  }).join('');

const keyOf = ({ b, i, s, sup, sub }: TextRun): string =>
  `${b ? 'b' : ''}${i ? 'i' : ''}${s ? 's' : ''}${sup ? 'u' : sub ? 'd' : ''}`;

export const span = (key: string, content: string): string =>
  key ? `<text:span text:style-name="T_${key}">${content}</text:span>` : content;

/** Runs as the content of a paragraph; `note` answers the note of a marker, or null where it prints as text. */
export const runsXml = (runs: readonly Run[], note?: (run: TextRun) => string | null): string =>
  runs
    .map((run) => {
      if (run.br) return '<text:line-break/>';
      if (run.text === undefined) return '';
      return (run.ref ? note?.(run) : null) ?? span(keyOf(run), textXml(run.text));
    })
    .join('');
