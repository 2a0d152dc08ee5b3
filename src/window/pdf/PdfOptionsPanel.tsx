import './print.css';
import type { ReactNode } from 'react';
import { pictureMode, reducesPictures, TRIM_SIZES } from '../../shared/book/pdfOptions/index.ts';
import type { PdfOptions } from '../../shared/book/types.ts';
import type { FontChoice } from '../../shared/pdf/types.ts';
import { Field, Select } from '../kit/Field.tsx';
import { PdfSection } from '../kit/PdfSection.tsx';
import { RangeField } from '../kit/RangeField.tsx';
import { LengthField, WithMocks } from './controls.tsx';
import { FontSelect } from './FontSelect.tsx';
import { ContentsSection, CopyrightSection, TitlePagesSection } from './FrontSections.tsx';
import type { IndexSummary } from './index/indexGeneration.ts';
import { PdfIndexSettings, wantsIndex } from './index/PdfIndexSettings.tsx';
import { DraftSection, PageNumbersSection, RunningHeadsSection } from './MarginTextSections.tsx';
import { type ChangeOptions, editsOf, type PreviewBook, type SectionProps } from './options.ts';
import { MarginsSection, OpeningsSection, ParagraphsSection } from './PageSections.tsx';
import { PdfTypePicker } from './PdfTypePicker.tsx';
import { PdfPictureSettings } from './pictures/PdfPictureSettings.tsx';
import type { LastBuild } from './previews/margins.ts';
import { PagePreviewRow } from './previews/PageMock.tsx';

interface PdfOptionsPanelProps {
  value: PdfOptions;
  change: ChangeOptions;
  fonts: readonly FontChoice[];
  hasCover: boolean;
  book: PreviewBook;
  words: number;
  chapters: number;
  /** What the last preview built in this dialog told. */
  lastBuild?: LastBuild | null;
  bookId: string;
  /** The book carries a fiction statement. */
  fiction: boolean;
  openNotes: number;
  index: IndexSummary | null;
  setIndex: (index: IndexSummary | null) => void;
  copyrightEditor: ReactNode;
}

/** The settings of a book's print PDF. What most writers need stands open; the rest says in a line what it is set to. */
export function PdfOptionsPanel({ value: o, change, ...props }: PdfOptionsPanelProps) {
  const { fonts, hasCover, book, words, chapters, lastBuild, bookId, fiction, openNotes, index, setIndex } = props;
  const section: SectionProps = { o, ...editsOf(change) };
  const hasIndex = wantsIndex(o, fiction) && !!index?.entries;
  return (
    <div className="print-options">
      <p className="small muted">
        Print-ready interior at a book trim size: embedded fonts, mirrored margins, page numbers, running heads,
        optional contents and DRAFT marks.
      </p>
      <Basics {...section} fonts={fonts} book={book} />
      <PdfTypePicker {...section} />
      <MarginsSection {...section} {...{ words, chapters, lastBuild }} />
      <ParagraphsSection {...section} />
      <OpeningsSection {...section} {...{ book, fonts }} />
      <TitlePagesSection {...section} {...{ book, hasCover }} />
      <CopyrightSection {...section} fonts={fonts} copyrightEditor={props.copyrightEditor} />
      <ContentsSection {...section} />
      <PageNumbersSection {...section} book={book} />
      <RunningHeadsSection {...section} book={book} />
      <PdfSection title="Pictures" defaultOpen={false} summary={picturesSummary(o)}>
        <PdfPictureSettings o={o} bookId={bookId} onChange={(options) => change(() => options)} />
      </PdfSection>
      <PdfSection title="Index" defaultOpen={false} summary={hasIndex ? `${index.entries} entries` : 'None'}>
        <PdfIndexSettings {...section} {...{ bookId, fiction, index, setIndex }} />
      </PdfSection>
      <DraftSection {...section} {...{ book, openNotes }} />
    </div>
  );
}

const picturesSummary = (o: PdfOptions): string =>
  `${pictureMode(o) === 'gray' ? 'Black & white' : 'As they are'}${reducesPictures(o) ? ', at most 300 ppi' : ''}`;

interface BasicsProps extends SectionProps {
  fonts: readonly FontChoice[];
  book: PreviewBook;
}

function Basics({ o, set, fonts, book }: BasicsProps) {
  return (
    <WithMocks
      form={
        <>
          <Field label="Page size" wide>
            <Select value={o.trim} options={TRIM_SIZES} onChange={(trim) => set({ trim })} />
          </Field>
          {o.trim === 'custom' && (
            <>
              <LengthField
                label="Width"
                value={o.customW}
                min={2}
                max={18}
                step={0.01}
                onChange={(customW) => set({ customW })}
              />
              <LengthField
                label="Height"
                value={o.customH}
                min={2}
                max={18}
                step={0.01}
                onChange={(customH) => set({ customH })}
              />
            </>
          )}
          <Field label="Font" wide>
            <FontSelect value={o.font} fonts={fonts} onChange={(font) => set({ font })} />
          </Field>
          <RangeField
            wide
            label="Type size"
            value={o.fontSize}
            min={8}
            max={16}
            step={0.1}
            format={(size) => `${size} pt`}
            onChange={(fontSize) => set({ fontSize })}
          />
        </>
      }
    >
      <PagePreviewRow
        o={o}
        book={book}
        pages={[
          { kind: 'title', n: 1, label: 'Title page' },
          { kind: 'opener', n: 1, label: 'Chapter opening' },
          { kind: 'verso', n: 2, label: 'Text' },
        ]}
      />
    </WithMocks>
  );
}
