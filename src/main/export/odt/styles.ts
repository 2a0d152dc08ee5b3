import type { DocPage } from '../../../shared/book/docPages.ts';
import type { Manifest, NoteMarkers, ReferenceNumbering } from '../../../shared/book/types.ts';
import type { ReferenceNote } from '../../../shared/references/bookReferences.ts';
import { documentLanguage } from '../exportOptions.ts';
import { attributes, letters, part } from './xml.ts';

/** The named styles, the page and the numbering of notes. */

const ODF_NUM_FORMAT: Record<NoteMarkers, string> = { numbers: '1', letters: 'a', roman: 'i', symbols: '1' };
const ODF_RESTART: Record<ReferenceNumbering, string> = {
  page: 'page',
  chapter: 'chapter',
  book: 'document',
  part: 'document',
};

type Series = Pick<ReferenceNote, 'markers' | 'numbering' | 'placement'>;

/** Whether a series has its markers written out: the word processor knows neither symbols nor parts. */
export const odfLabels = ({ markers, numbering, placement }: Series): boolean =>
  markers === 'symbols' || (placement === 'bottom' && numbering === 'part');

const formatOf = (series: Series | null) => ODF_NUM_FORMAT[series?.markers ?? 'numbers'] ?? '1';

export function notesConfiguration(foot: Series | null, end: Series | null): string {
  const configuration = (kind: 'Footnote' | 'Endnote', series: Series | null, more = {}) =>
    `<text:notes-configuration${attributes({
      'text:note-class': kind.toLowerCase(),
      'text:citation-style-name': `${kind}_20_Symbol`,
      'text:citation-body-style-name': `${kind}_20_anchor`,
      'style:num-format': formatOf(series),
      'text:start-value': 0,
      ...more,
    })}/>`;
  return (
    configuration('Footnote', foot, {
      'text:footnotes-position': 'page',
      'text:start-numbering-at': foot ? (ODF_RESTART[foot.numbering] ?? 'document') : 'document',
    }) + configuration('Endnote', end)
  );
}

interface NamedStyle {
  name: string;
  parent?: string;
  /** The margins above and below. */
  around?: [top: string, bottom: string];
  paragraph?: Record<string, string>;
  text?: Record<string, string>;
  more?: Record<string, string | number>;
}

const KEPT = { 'fo:keep-with-next': 'always' };
const heading = (level: number, around: [string, string], size: string): NamedStyle => ({
  name: `Heading ${level}`,
  parent: 'Heading',
  around,
  paragraph: KEPT,
  text: { 'fo:color': '#0f4761', 'style:font-name': 'Aptos Display', ...letters(size) },
  more: {
    'style:next-style-name': 'First_20_Paragraph',
    'style:default-outline-level': level,
    'style:class': 'text',
  },
});
const note = (name: string): NamedStyle => ({
  name,
  parent: 'Standard',
  around: ['0in', '0.03in'],
  paragraph: { 'fo:margin-left': '0.2in', 'fo:text-indent': '-0.2in' },
  text: letters('10pt'),
  more: { 'style:class': 'extra' },
});

const PARAGRAPHS: readonly NamedStyle[] = [
  { name: 'Standard', more: { 'style:class': 'text' } },
  { name: 'Text body', parent: 'Standard', around: ['0.125in', '0.125in'], more: { 'style:class': 'text' } },
  {
    name: 'First Paragraph',
    parent: 'Text body',
    more: { 'style:next-style-name': 'Text_20_body', 'style:class': 'text' },
  },
  { name: 'Compact', parent: 'Text body', around: ['0.025in', '0.025in'] },
  {
    name: 'Quotations',
    parent: 'Text body',
    around: ['0.069in', '0.069in'],
    paragraph: { 'fo:margin-left': '0.333in', 'fo:margin-right': '0.333in' },
    more: { 'style:class': 'html' },
  },
  {
    name: 'Heading',
    parent: 'Standard',
    paragraph: KEPT,
    more: { 'style:next-style-name': 'Text_20_body', 'style:class': 'text' },
  },
  heading(1, ['0.25in', '0.056in'], '20pt'),
  heading(2, ['0.111in', '0.056in'], '16pt'),
  heading(3, ['0.111in', '0.056in'], '14pt'),
  {
    name: 'Figure',
    parent: 'Standard',
    around: ['0.083in', '0.042in'],
    paragraph: { 'fo:text-align': 'center' },
    more: { 'style:class': 'extra' },
  },
  {
    name: 'Caption',
    parent: 'Standard',
    around: ['0in', '0.083in'],
    text: { 'fo:font-style': 'italic' },
    more: { 'style:class': 'extra' },
  },
  note('Footnote'),
  note('Endnote'),
  {
    name: 'Bibliography 1',
    parent: 'Text body',
    around: ['0in', '0.08in'],
    paragraph: { 'fo:margin-left': '0.5in', 'fo:text-indent': '-0.5in' },
    more: { 'style:class': 'index' },
  },
];

/** A style's name in the file. */
const encoded = (name: string): string => name.replaceAll(' ', '_20_');

const displayName = (name: string) => (name === 'Standard' ? 'Default Paragraph Style' : name);

function paragraphStyle({ name, parent, around, paragraph, text, more }: NamedStyle): string {
  const margins = around && { 'fo:margin-top': around[0], 'fo:margin-bottom': around[1] };
  const style = attributes({
    'style:name': encoded(name),
    'style:display-name': displayName(name),
    'style:family': 'paragraph',
    'style:parent-style-name': parent && encoded(parent),
    ...more,
  });
  const properties = attributes({ ...paragraph, ...margins });
  return (
    `<style:style${style}>${properties && `<style:paragraph-properties${properties}/>`}` +
    `${text ? `<style:text-properties${attributes(text)}/>` : ''}</style:style>`
  );
}

const FONTS =
  '<office:font-face-decls>' +
  `<style:font-face style:name="Aptos" svg:font-family="Aptos, Calibri, 'Liberation Sans'" style:font-family-generic="swiss"/>` +
  `<style:font-face style:name="Aptos Display" svg:font-family="'Aptos Display', Aptos, Calibri" style:font-family-generic="swiss"/>` +
  '</office:font-face-decls>';

const graphic = (name: string, properties: Record<string, string>) =>
  `<style:style style:name="${name}" style:family="graphic"><style:graphic-properties${attributes({
    'text:anchor-type': 'paragraph',
    'svg:x': '0in',
    'svg:y': '0in',
    ...properties,
  })}/></style:style>`;

/** Frames without a parent style would hide their pictures. */
const FRAMES =
  graphic('Frame', {
    'style:wrap': 'parallel',
    'style:number-wrapped-paragraphs': 'no-limit',
    'style:wrap-contour': 'false',
    'style:vertical-pos': 'top',
    'style:vertical-rel': 'paragraph-content',
    'style:horizontal-pos': 'center',
    'style:horizontal-rel': 'paragraph-content',
  }) +
  graphic('Graphics', {
    'style:wrap': 'none',
    'style:vertical-pos': 'top',
    'style:vertical-rel': 'paragraph',
    'style:horizontal-pos': 'center',
    'style:horizontal-rel': 'paragraph',
  });

const noteSigns = (kind: string) =>
  `<style:style style:name="${kind}_20_Symbol" style:display-name="${kind} Symbol" style:family="text"/>` +
  `<style:style style:name="${kind}_20_anchor" style:display-name="${kind} anchor" style:family="text">` +
  '<style:text-properties style:text-position="super 58%"/></style:style>';

const inches = (length: number): string => `${Math.round(length * 1000) / 1000}in`;

export function stylesXml(m: Manifest, { w, h, margin }: DocPage, notes: string): string {
  const { language, script, country } = documentLanguage(m);
  const languageProperties = {
    'fo:language': language,
    'fo:script': script,
    'fo:country': country,
    // Letters of these languages have one of their own. In any other book, they would be checked as misspelt English.
    ...(/^(?:zh|ja|ko)$/.test(language) && { 'style:language-asian': language, 'style:country-asian': country }),
  };
  const defaults =
    '<style:default-style style:family="paragraph">' +
    '<style:paragraph-properties fo:margin-bottom="0.139in" fo:line-height="100%"/>' +
    `<style:text-properties${attributes({ 'style:font-name': 'Aptos', ...letters('12pt'), ...languageProperties })}/>` +
    '</style:default-style><style:default-style style:family="graphic">' +
    '<style:graphic-properties draw:fill="none" draw:stroke="none"/></style:default-style>';
  const around = inches(margin);
  const layout = attributes({
    'fo:page-width': inches(w),
    'fo:page-height': inches(h),
    'style:print-orientation': 'portrait',
    'fo:margin-top': around,
    'fo:margin-bottom': around,
    'fo:margin-left': around,
    'fo:margin-right': around,
  });
  const named = PARAGRAPHS.map(paragraphStyle).join('') + noteSigns('Footnote') + noteSigns('Endnote');
  return part(
    'document-styles',
    `${FONTS}<office:styles>${defaults}${FRAMES}${named}${notes}</office:styles>` +
      '<office:automatic-styles><style:page-layout style:name="pm1">' +
      `<style:page-layout-properties${layout}/></style:page-layout></office:automatic-styles>` +
      '<office:master-styles><style:master-page style:name="Standard" style:page-layout-name="pm1"/></office:master-styles>',
  );
}
