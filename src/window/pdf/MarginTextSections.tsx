import { PART_FORMS, PART_JOINS, RUNNING_CONTENT } from '../../shared/book/pdfOptions/index.ts';
import type { PdfFolioOptions, PdfRunningOptions } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import { countOf } from '../app/format.ts';
import { Check } from '../kit/Check.tsx';
import { Field, Select, TextField } from '../kit/Field.tsx';
import { PdfSection } from '../kit/PdfSection.tsx';
import { LengthField, WithMocks } from './controls.tsx';
import type { PreviewBook, SectionProps } from './options.ts';
import { draftText, runningHeadSample } from './previews/mockPage.ts';
import { PagePreviewRow } from './previews/PageMock.tsx';

/** What stands in the margins: page numbers, running heads and the marks of a draft. */

interface MarginTextProps extends SectionProps {
  book: PreviewBook;
}

const POSITIONS: readonly { id: PdfFolioOptions['position']; label: string }[] = [
  { id: 'bottom-center', label: 'Bottom center' },
  { id: 'bottom-outside', label: 'Bottom outside corner' },
  { id: 'top-center', label: 'Top center' },
  { id: 'top-outside', label: 'Top outside corner' },
  { id: 'none', label: 'No page numbers' },
];
const FRONT_STYLES: readonly { id: PdfFolioOptions['frontStyle']; label: string }[] = [
  { id: 'roman', label: 'i, ii, iii' },
  { id: 'Roman', label: 'I, II, III' },
  { id: 'continuous', label: '1, 2, 3 through the whole book' },
  { id: 'none', label: 'None' },
];
const FRONT_STARTS: readonly { id: PdfFolioOptions['frontStart']; label: string }[] = [
  { id: 'first', label: 'The first page' },
  { id: 'title', label: 'The title page' },
  { id: 'toc', label: 'The contents' },
  { id: 'frontmatter', label: 'The first page of text' },
];
const FRONT_COUNTS: readonly { id: PdfFolioOptions['frontCount']; label: string }[] = [
  { id: 'all', label: 'All pages' },
  { id: 'content', label: 'Pages with text' },
];
const BODY_STARTS: readonly { id: PdfFolioOptions['bodyStart']; label: string }[] = [
  { id: 'firstBody', label: 'Its first page' },
  { id: 'firstChapter', label: 'The first chapter' },
  { id: 'continue', label: 'The front matter, continued' },
];

export function PageNumbersSection({ o, setIn, book }: MarginTextProps) {
  const { folio } = o;
  const put = (changes: Partial<PdfFolioOptions>) => setIn('folio', changes);
  const labelOf = <Id extends string>(choices: readonly { id: Id; label: string }[], id: Id) =>
    choices.find((choice) => choice.id === id)?.label ?? choices[0]!.label;
  const isOff = folio.position === 'none';
  const summary = isOff
    ? 'None'
    : `${labelOf(POSITIONS, folio.position)}, front matter ${labelOf(FRONT_STYLES, folio.frontStyle).replace(/^N/, 'n')}`;
  return (
    <PdfSection title="Page numbers" defaultOpen={false} summary={summary}>
      <WithMocks
        form={
          <>
            <Field label="Position" wide>
              <Select value={folio.position} options={POSITIONS} onChange={(position) => put({ position })} />
            </Field>
            {!isOff && (
              <>
                <h4>Front matter</h4>
                <Field label="Numbers">
                  <Select
                    value={folio.frontStyle}
                    options={FRONT_STYLES}
                    onChange={(frontStyle) => put({ frontStyle })}
                  />
                </Field>
                <Field label="Counted from">
                  <Select
                    value={folio.frontStart}
                    options={FRONT_STARTS}
                    onChange={(frontStart) => put({ frontStart })}
                  />
                </Field>
                <Field label="Pages counted">
                  <Select
                    value={folio.frontCount}
                    options={FRONT_COUNTS}
                    onChange={(frontCount) => put({ frontCount })}
                  />
                </Field>
                <h4>Main text</h4>
                <Field label="Counted from">
                  <Select value={folio.bodyStart} options={BODY_STARTS} onChange={(bodyStart) => put({ bodyStart })} />
                </Field>
                <LengthField
                  label="First number"
                  unit=""
                  min={1}
                  max={9999}
                  step={1}
                  value={folio.bodyStartAt}
                  onChange={(bodyStartAt) => put({ bodyStartAt })}
                />
                <div className="stack wide">
                  <Check
                    checked={folio.onOpeners === 'show'}
                    onChange={(isShown) => put({ onOpeners: isShown ? 'show' : 'hide' })}
                  >
                    On chapter openings
                  </Check>
                  <Check checked={folio.onParts} onChange={(onParts) => put({ onParts })}>
                    On part pages
                  </Check>
                  <Check checked={folio.onBlank} onChange={(onBlank) => put({ onBlank })}>
                    On blank pages
                  </Check>
                </div>
              </>
            )}
          </>
        }
      >
        <PagePreviewRow
          o={o}
          book={book}
          highlight="folio"
          pages={[
            { kind: 'front', n: 3, label: 'Contents' },
            { kind: 'opener', n: 1, label: 'Chapter opening' },
            { kind: 'verso', n: 2, label: 'Left-hand page' },
          ]}
        />
      </WithMocks>
    </PdfSection>
  );
}

const HEAD_POSITIONS: readonly { id: PdfRunningOptions['position']; label: string }[] = [
  { id: 'top', label: 'At the top' },
  { id: 'bottom', label: 'At the bottom' },
  { id: 'none', label: 'No running heads' },
];
const LETTERS: readonly { id: PdfRunningOptions['style']; label: string }[] = [
  { id: 'smallcaps', label: 'Small capitals' },
  { id: 'italic', label: 'Italics' },
  { id: 'regular', label: 'Same as the text' },
];

export function RunningHeadsSection({ o, setIn, book }: MarginTextProps) {
  const { running } = o;
  const put = (changes: Partial<PdfRunningOptions>) => setIn('running', changes);
  const isOff = running.position === 'none';
  const contents = [running.verso, running.recto];
  const samples = [runningHeadSample(o, false, book), runningHeadSample(o, true, book)].filter(Boolean);
  const page = (label: string, name: 'verso' | 'recto', custom: 'versoCustom' | 'rectoCustom') => (
    <>
      <Field label={label}>
        <Select value={running[name]} options={RUNNING_CONTENT} onChange={(content) => put({ [name]: content })} />
      </Field>
      {running[name] === 'custom' && (
        <TextField
          label="Text"
          value={textOf(running[custom])}
          onChange={({ target }) => put({ [custom]: target.value })}
        />
      )}
    </>
  );
  return (
    <PdfSection title="Running heads" defaultOpen={false} summary={samples.join(', ') || 'None'}>
      <WithMocks
        form={
          <>
            <Field label="Position" wide>
              <Select value={running.position} options={HEAD_POSITIONS} onChange={(position) => put({ position })} />
            </Field>
            {!isOff && (
              <>
                {page('Left-hand pages', 'verso', 'versoCustom')}
                {page('Right-hand pages', 'recto', 'rectoCustom')}
                {contents.some((content) => content === 'part' || content === 'partChapter') && (
                  <Field label="Part as">
                    <Select value={running.partForm} options={PART_FORMS} onChange={(partForm) => put({ partForm })} />
                  </Field>
                )}
                {contents.includes('partChapter') && (
                  <Field label="Joined by">
                    <Select value={running.partJoin} options={PART_JOINS} onChange={(partJoin) => put({ partJoin })} />
                  </Field>
                )}
                <Field label="Letters">
                  <Select value={running.style} options={LETTERS} onChange={(style) => put({ style })} />
                </Field>
                <div className="stack wide">
                  <Check checked={running.inFront} onChange={(inFront) => put({ inFront })}>
                    In the front matter
                  </Check>
                  <Check checked={running.inBack} onChange={(inBack) => put({ inBack })}>
                    In the back matter
                  </Check>
                </div>
              </>
            )}
          </>
        }
      >
        <PagePreviewRow
          o={o}
          book={book}
          highlight="running"
          pages={[
            { kind: 'verso', n: 2, label: 'Left-hand page' },
            { kind: 'recto', n: 3, label: 'Right-hand page' },
          ]}
        />
      </WithMocks>
    </PdfSection>
  );
}

const DRAFT_MODES = [
  { id: 'none', label: 'None' },
  { id: 'diagonal', label: 'Across the page' },
  { id: 'top', label: 'In the top margin' },
  { id: 'bottom', label: 'In the bottom margin' },
] as const;

/** Draft marks are for proofs: other types of PDF have no place for them. */
export function DraftSection({ o, setIn, book, openNotes }: MarginTextProps & { openNotes: number }) {
  const { draft } = o;
  if (o.output !== 'standard')
    return (
      <PdfSection
        title="Draft marking"
        defaultOpen={false}
        summary={o.output === 'pdfa' ? 'Left out of archival PDFs' : 'Left out of print-ready PDFs'}
      >
        <p className="caption">Choose the type “Standard PDF” for a draft with marks and comments.</p>
      </PdfSection>
    );
  const isDraft = draft.mode !== 'none' || draft.marks;
  const facts = [
    draft.mode !== 'none' && `“${draftText(o)}”`,
    draft.marks && 'date on the title page',
    isDraft && draft.notes && openNotes > 0 && countOf(openNotes, 'comment'),
  ];
  return (
    <PdfSection title="Draft marking" defaultOpen={false} summary={facts.filter(Boolean).join(', ') || 'None'}>
      <WithMocks
        form={
          <>
            <Field label="Position">
              <Select value={draft.mode} options={DRAFT_MODES} onChange={(mode) => setIn('draft', { mode })} />
            </Field>
            <TextField
              label="Text"
              disabled={draft.mode === 'none'}
              value={textOf(draft.text)}
              placeholder="DRAFT"
              onChange={({ target }) => setIn('draft', { text: target.value })}
            />
            <div className="stack wide">
              <Check checked={draft.marks} onChange={(marks) => setIn('draft', { marks })}>
                “DRAFT” and the date on the title page
              </Check>
              <Check
                checked={draft.notes && openNotes > 0 && isDraft}
                disabled={!openNotes || !isDraft}
                onChange={(notes) => setIn('draft', { notes })}
              >
                Open comments ({openNotes}) as PDF comments
                {openNotes > 0 && !isDraft && <small className="caption">Only in a PDF with a draft mark.</small>}
              </Check>
            </div>
            <p className="caption wide">Off again the next time you open this dialog.</p>
          </>
        }
      >
        <PagePreviewRow
          o={o}
          book={book}
          highlight="draft"
          pages={[
            { kind: 'title', n: 1, label: 'Title page' },
            { kind: 'verso', n: 2, label: 'Left-hand page' },
            { kind: 'recto', n: 3, label: 'Right-hand page' },
          ]}
        />
      </WithMocks>
    </PdfSection>
  );
}
