import type { ReactNode } from 'react';
import { COPYRIGHT_SIZE, copyrightAutoSize, copyrightSize, isPdfX } from '../../shared/book/pdfOptions/index.ts';
import type { PdfTitleOptions, TitleCase } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import type { FontChoice } from '../../shared/pdf/types.ts';
import { BannerCheckbox } from '../export/BannerCheckbox.tsx';
import { Check } from '../kit/Check.tsx';
import { Field, Select, TextField } from '../kit/Field.tsx';
import { PdfSection } from '../kit/PdfSection.tsx';
import { RangeField, scaleText } from '../kit/RangeField.tsx';
import { WithMocks } from './controls.tsx';
import { FontSelect } from './FontSelect.tsx';
import type { PreviewBook, SectionProps } from './options.ts';
import { TitlePagePreview } from './previews/TitlePagePreview.tsx';

/** The pages before the text: title pages, copyright page, contents. */

const CASES: readonly { id: TitleCase; label: string }[] = [
  { id: 'asis', label: 'As typed' },
  { id: 'upper', label: 'Capitals' },
  { id: 'smallcaps', label: 'Small capitals' },
];
const LAYOUTS = [
  { id: 'classic', label: 'Classic' },
  { id: 'centered', label: 'Centered' },
  { id: 'top', label: 'At the top' },
] as const;
const ORNAMENTS = [
  { id: 'none', label: 'None' },
  { id: 'rule', label: 'A rule' },
  { id: 'dinkus', label: '⁂' },
] as const;
const AUTHOR_CASES = [
  { id: 'upper', label: 'Capitals' },
  { id: 'asis', label: 'As typed' },
] as const;
const HALF_TITLE_PLACES = [
  { id: 'third', label: 'A third down' },
  { id: 'center', label: 'In the middle' },
] as const;

interface TitlePagesProps extends SectionProps {
  book: PreviewBook;
  hasCover: boolean;
}

export function TitlePagesSection(props: TitlePagesProps) {
  const { o, set, book, hasCover } = props;
  const isPrintReady = isPdfX(o);
  const facts = [
    o.titlePage ? 'Title page' : 'No title page',
    o.halfTitle ? 'half title' : 'no half title',
    o.includeCover && hasCover && !isPrintReady && 'cover',
  ];
  return (
    <PdfSection title="Title pages" defaultOpen={false} summary={facts.filter(Boolean).join(', ')}>
      <WithMocks
        form={
          <>
            <div className="stack wide">
              <Check checked={o.titlePage} onChange={(titlePage) => set({ titlePage })}>
                Title page
              </Check>
            </div>
            {o.titlePage && <TitlePageControls {...props} />}
            <div className="stack wide">
              <BannerCheckbox titlePage={o.titlePage} value={o.banner} onChange={(banner) => set({ banner })} />
              <Check checked={o.halfTitle} onChange={(halfTitle) => set({ halfTitle })}>
                Half title page
              </Check>
            </div>
            {o.halfTitle && <HalfTitleControls {...props} />}
            <div className="stack wide">
              <Check
                checked={o.includeCover && hasCover && !isPrintReady}
                disabled={!hasCover || isPrintReady}
                title={coverHint(hasCover, isPrintReady)}
                onChange={(includeCover) => set({ includeCover })}
              >
                Cover picture as the first page
              </Check>
            </div>
          </>
        }
      >
        <div className="mocks title-mocks">
          <TitlePagePreview o={o} book={book} banner={o.banner} isOff={!o.titlePage} />
          <TitlePagePreview o={o} book={book} kind="half" isOff={!o.halfTitle} />
        </div>
      </WithMocks>
    </PdfSection>
  );
}

const coverHint = (hasCover: boolean, isPrintReady: boolean): string | undefined =>
  hasCover
    ? isPrintReady
      ? 'Left out of print-ready PDFs: printers take the cover as a file of its own'
      : undefined
    : 'This book has no cover picture (Book details)';

function TitlePageControls({ o, setIn, book }: TitlePagesProps) {
  const t = o.titleOpts;
  const put = (changes: Partial<PdfTitleOptions>) => setIn('titleOpts', changes);
  return (
    <>
      <Field label="Layout">
        <Select value={t.layout} options={LAYOUTS} onChange={(layout) => put({ layout })} />
      </Field>
      <Field label="Ornament">
        <Select value={t.ornament} options={ORNAMENTS} onChange={(ornament) => put({ ornament })} />
      </Field>
      <RangeField
        label="Title size"
        value={t.titleScale}
        min={1}
        max={5}
        step={0.1}
        format={scaleText}
        onChange={(titleScale) => put({ titleScale })}
      />
      <RangeField
        label="Letter spacing"
        value={t.titleTracking}
        min={0}
        max={5}
        step={0.1}
        onChange={(titleTracking) => put({ titleTracking })}
      />
      <Field label="Letters of the title">
        <Select value={t.titleCase} options={CASES} onChange={(titleCase) => put({ titleCase })} />
      </Field>
      <Field label="Letters of the author">
        <Select value={t.authorCase} options={AUTHOR_CASES} onChange={(authorCase) => put({ authorCase })} />
      </Field>
      <TextField
        wide
        label={
          <>
            Series line <i>(optional)</i>
          </>
        }
        placeholder="e.g. A Hollin Book"
        value={textOf(t.seriesLine)}
        onChange={({ target }) => put({ seriesLine: target.value })}
      />
      <div className="stack wide">
        <SubtitleCheck book={book} isShown={t.showSubtitle} onChange={(showSubtitle) => put({ showSubtitle })} />
        <PageLine
          name="Author"
          isShown={t.showAuthor}
          onShow={(showAuthor) => put({ showAuthor })}
          text={textOf(t.authorText)}
          own={book.authorLine}
          onText={(authorText) => put({ authorText })}
        />
        <PageLine
          name="Publisher"
          isShown={t.showPublisher}
          onShow={(showPublisher) => put({ showPublisher })}
          text={textOf(t.publisherText)}
          own={book.publisher}
          onText={(publisherText) => put({ publisherText })}
        />
      </div>
    </>
  );
}

interface PageLineProps {
  name: string;
  isShown: boolean;
  onShow: (isShown: boolean) => void;
  text: string;
  /** What stands there without a text: the book's own. */
  own: string | undefined;
  onText: (text: string) => void;
}

const PageLine = ({ name, isShown, onShow, text, own, onText }: PageLineProps) => (
  <div className="page-line">
    <Check checked={isShown} onChange={onShow}>
      {name}
    </Check>
    <input
      className="input"
      aria-label={`${name}’s name on the title page`}
      placeholder={own}
      disabled={!isShown}
      value={text}
      onChange={({ target }) => onText(target.value)}
    />
  </div>
);

interface SubtitleCheckProps {
  book: PreviewBook;
  isShown: boolean;
  onChange: (isShown: boolean) => void;
}

const SubtitleCheck = ({ book: { subtitle }, isShown, onChange }: SubtitleCheckProps) => (
  <Check
    checked={isShown && !!subtitle}
    disabled={!subtitle}
    title={subtitle ? undefined : 'This book has no subtitle (Book details)'}
    onChange={onChange}
  >
    Subtitle
  </Check>
);

function HalfTitleControls({ o, setIn, book }: TitlePagesProps) {
  const t = o.halfTitleOpts;
  return (
    <>
      <Field label="Position">
        <Select
          value={t.position}
          options={HALF_TITLE_PLACES}
          onChange={(position) => setIn('halfTitleOpts', { position })}
        />
      </Field>
      <RangeField
        label="Title size"
        value={t.titleScale}
        min={1}
        max={5}
        step={0.1}
        format={scaleText}
        onChange={(titleScale) => setIn('halfTitleOpts', { titleScale })}
      />
      <Field label="Letters of the title">
        <Select value={t.titleCase} options={CASES} onChange={(titleCase) => setIn('halfTitleOpts', { titleCase })} />
      </Field>
      <div className="stack wide">
        <SubtitleCheck
          book={book}
          isShown={t.showSubtitle}
          onChange={(showSubtitle) => setIn('halfTitleOpts', { showSubtitle })}
        />
      </div>
    </>
  );
}

interface CopyrightProps extends SectionProps {
  fonts: readonly FontChoice[];
  /** The editor of the page's words; none until the book's details are there. */
  copyrightEditor: ReactNode;
}

const COPYRIGHT_FONTS = [
  { id: 'body', label: 'Same as the text' },
  { id: 'display', label: 'Same as the titles' },
];
const points = (size: number) => Math.round(size * 10) / 10;

export function CopyrightSection({ o, setIn, fonts, copyrightEditor }: CopyrightProps) {
  const { font, size } = o.copyrightOpts;
  const face = { body: 'In the font of the text', display: 'In the font of the titles' }[font || 'body'];
  return (
    <PdfSection
      title="Copyright page"
      defaultOpen={false}
      summary={`${face ?? 'In a font of its own'}, ${points(copyrightSize(o))} pt`}
    >
      <div className="form">
        <Field label="Font">
          <FontSelect
            value={font || 'body'}
            fonts={fonts}
            others={COPYRIGHT_FONTS}
            onChange={(chosen) => setIn('copyrightOpts', { font: chosen })}
          />
        </Field>
        <Field label="Type size">
          <span className="with-unit">
            <input
              className="input"
              type="number"
              min={COPYRIGHT_SIZE.min}
              max={COPYRIGHT_SIZE.max}
              step={0.1}
              placeholder={String(points(copyrightAutoSize(o)))}
              value={size ?? ''}
              onChange={({ target }) =>
                setIn('copyrightOpts', { size: target.value === '' ? null : Number(target.value) })
              }
            />
            pt
          </span>
        </Field>
      </div>
      {copyrightEditor}
    </PdfSection>
  );
}

export function ContentsSection({ o, set }: SectionProps) {
  const listed = [o.tocFront && 'front', o.tocBack && 'back'].filter(Boolean).join(' and ');
  const summary = o.toc ? (listed ? `With ${listed} matter` : 'Chapters only') : 'None';
  return (
    <PdfSection title="Contents" defaultOpen={false} summary={summary}>
      <div className="stack">
        <Check checked={o.toc} onChange={(toc) => set({ toc })}>
          Table of contents
        </Check>
        <Check
          className="indent"
          checked={o.toc && o.tocDots}
          disabled={!o.toc}
          onChange={(tocDots) => set({ tocDots })}
        >
          Dots before the page numbers
        </Check>
        <Check
          className="indent"
          checked={o.toc && o.tocFront}
          disabled={!o.toc}
          onChange={(tocFront) => set({ tocFront })}
        >
          List the front matter
        </Check>
        <Check
          className="indent"
          checked={o.toc && o.tocBack}
          disabled={!o.toc}
          onChange={(tocBack) => set({ tocBack })}
        >
          List the back matter
        </Check>
      </div>
    </PdfSection>
  );
}
