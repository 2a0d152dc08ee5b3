import { BINDING_TRIMS, BINDINGS, LETTER_MARGINS } from '../../shared/book/pdfOptions/index.ts';
import type { FontChoice } from '../../shared/pdf/types.ts';
import { Check } from '../kit/Check.tsx';
import { Field, Select } from '../kit/Field.tsx';
import { PdfSection } from '../kit/PdfSection.tsx';
import { RangeField } from '../kit/RangeField.tsx';
import { LengthField, WithMocks } from './controls.tsx';
import { FontSelect } from './FontSelect.tsx';
import type { PreviewBook, SectionProps } from './options.ts';
import { MarginDiagram } from './previews/MarginDiagram.tsx';
import { type LastBuild, marginFacts } from './previews/margins.ts';
import { PagePreviewRow } from './previews/PageMock.tsx';

/** The page without its words: its margins, its paragraphs, and how a chapter opens. */

interface MarginsProps extends SectionProps {
  words: number;
  chapters: number;
  lastBuild: LastBuild | null | undefined;
}

export function MarginsSection({ o, set, words, chapters, lastBuild }: MarginsProps) {
  const { summary, hasRoom } = marginFacts(o, words, chapters, lastBuild);
  const isAutomatic = o.gutterMode === 'auto';
  const gutter = isAutomatic ? 'automatic gutter' : 'gutter of your own';
  const margin = (label: string, name: 'marginTop' | 'marginBottom' | 'marginOutside' | 'marginInside') => (
    <LengthField label={label} value={o[name]} onChange={(length) => set({ [name]: length })} />
  );
  return (
    <PdfSection
      title="Margins"
      defaultOpen={false}
      summary={hasRoom ? `${summary.slice(0, summary.indexOf(' ·'))}, ${gutter}` : summary}
    >
      <WithMocks
        form={
          <>
            {BINDING_TRIMS.includes(o.trim) && (
              <>
                <Field label="Binding" wide>
                  <Select value={o.binding} options={BINDINGS} onChange={(binding) => set({ binding })} />
                </Field>
                <button type="button" className="link wide" onClick={() => set(LETTER_MARGINS)}>
                  Use the usual margins for US Letter
                </button>
              </>
            )}
            {margin('Top', 'marginTop')}
            {margin('Bottom', 'marginBottom')}
            {margin('Outside', 'marginOutside')}
            {margin('Inside', 'marginInside')}
            <div className={isAutomatic ? 'field wide' : 'field'}>
              <span>Gutter</span>
              <fieldset className="choice" aria-label="Gutter">
                <button type="button" aria-pressed={isAutomatic} onClick={() => set({ gutterMode: 'auto' })}>
                  Automatic
                </button>
                <button type="button" aria-pressed={!isAutomatic} onClick={() => set({ gutterMode: 'manual' })}>
                  My own
                </button>
              </fieldset>
            </div>
            {!isAutomatic && (
              <LengthField label="Gutter width" value={o.gutter} onChange={(width) => set({ gutter: width })} />
            )}
            <p className="caption wide">
              The space that the binding takes, on top of the inside margin. A thicker book needs more.
            </p>
          </>
        }
      >
        <MarginDiagram o={o} words={words} chapters={chapters} lastBuild={lastBuild} />
      </WithMocks>
    </PdfSection>
  );
}

const SCENE_BREAKS = [
  { id: 'asterisks', label: '* * *' },
  { id: 'dinkus', label: '⁂' },
  { id: 'dots', label: '· · ·' },
  { id: 'blank', label: 'A blank line' },
] as const;

export function ParagraphsSection({ o, set }: SectionProps) {
  const mark = SCENE_BREAKS.find(({ id }) => id === o.sceneBreak) ?? SCENE_BREAKS[0];
  const facts = [
    o.justify ? 'Justified' : 'Ragged right',
    o.hyphenate ? 'hyphenated' : 'not hyphenated',
    `line height ${o.leading}`,
    `scene breaks ${mark.id === 'blank' ? 'blank' : mark.label}`,
  ];
  return (
    <PdfSection title="Paragraphs" defaultOpen={false} summary={facts.join(', ')}>
      <div className="form">
        <RangeField
          label="Line height"
          value={o.leading}
          min={1.1}
          max={2}
          step={0.05}
          onChange={(leading) => set({ leading })}
        />
        <LengthField label="First-line indent" value={o.indent} max={1} onChange={(indent) => set({ indent })} />
        <Field label="Scene breaks">
          <Select value={o.sceneBreak} options={SCENE_BREAKS} onChange={(sceneBreak) => set({ sceneBreak })} />
        </Field>
        <div className="stack wide">
          <Check checked={o.justify} onChange={(justify) => set({ justify })}>
            Justify lines
          </Check>
          <Check checked={o.hyphenate} onChange={(hyphenate) => set({ hyphenate })}>
            Hyphenate words
          </Check>
          <Check checked={o.sceneBreakSpace} onChange={(sceneBreakSpace) => set({ sceneBreakSpace })}>
            Blank line around scene breaks
          </Check>
        </div>
      </div>
    </PdfSection>
  );
}

const CHAPTER_STARTS = [
  { id: 'any', label: 'On the next page' },
  { id: 'recto', label: 'On a right-hand page' },
] as const;
const HEADINGS = [
  { id: 'upper', label: 'In capitals' },
  { id: 'asis', label: 'As typed' },
] as const;
const LEAD_INS = [
  { id: 'smallcaps', label: 'In small capitals' },
  { id: 'none', label: 'Same as the rest' },
] as const;

interface OpeningsProps extends SectionProps {
  book: PreviewBook;
  fonts: readonly FontChoice[];
}

export function OpeningsSection({ o, set, book, fonts }: OpeningsProps) {
  const start = o.chapterStart === 'recto' ? 'On a right-hand page' : 'On the next page';
  return (
    <PdfSection
      title="Chapter openings"
      defaultOpen={false}
      summary={`${start}, headings ${o.headingCase === 'upper' ? 'in capitals' : 'as typed'}`}
    >
      <WithMocks
        form={
          <>
            <Field label="Font of titles" wide>
              <FontSelect
                value={o.displayFont}
                fonts={fonts}
                others={[{ id: '', label: 'Same as the text' }]}
                onChange={(displayFont) => set({ displayFont })}
              />
            </Field>
            <Field label="Chapters begin">
              <Select
                value={o.chapterStart}
                options={CHAPTER_STARTS}
                onChange={(chapterStart) => set({ chapterStart })}
              />
            </Field>
            <Field label="Headings">
              <Select value={o.headingCase} options={HEADINGS} onChange={(headingCase) => set({ headingCase })} />
            </Field>
            <Field label="First words">
              <Select value={o.leadIn} options={LEAD_INS} onChange={(leadIn) => set({ leadIn })} />
            </Field>
            <RangeField
              label="Text begins"
              value={Math.round(o.chapterSink * 100)}
              min={0}
              max={60}
              step={1}
              format={(part) => `${part}% down`}
              onChange={(part) => set({ chapterSink: part / 100 })}
            />
          </>
        }
      >
        <PagePreviewRow
          o={o}
          book={book}
          pages={[
            { kind: 'verso', n: 2, label: 'Left-hand page' },
            { kind: 'opener', n: 3, label: 'Chapter opening' },
          ]}
        />
      </WithMocks>
    </PdfSection>
  );
}
