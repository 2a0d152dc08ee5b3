import { DOC_PAGE_SIZES } from '../../shared/book/docPages.ts';
import type { ExportPreview } from '../../shared/export/types.ts';
import { Check } from '../kit/Check.tsx';
import { Field, Select } from '../kit/Field.tsx';
import { BannerCheckbox } from './BannerCheckbox.tsx';
import type { Exporting, ExportView } from './exporting.ts';

interface ManuscriptOptionsProps {
  view: ExportView;
  preview: ExportPreview;
  onChange: Exporting['choose'];
}

const SCENE_BREAKS = [
  { id: 'standard', label: 'Standard (* * *)' },
  { id: 'escaped', label: 'Escaped with backslashes (\\* \\* \\*)' },
] as const;

/** Where the writer's comments go in each format. */
const COMMENTS_AS: Record<string, string> = {
  docx: 'as Word comments',
  odt: 'as comments',
  md: 'after the paragraph they refer to',
  txt: 'after the paragraph they refer to',
};

/** The options of manuscripts for word processors, and of texts. */
export function ManuscriptOptions({ view, preview, onChange }: ManuscriptOptionsProps) {
  const { format, includeTitlePage, includeNotes, banner, docPage, sceneBreaks } = view;
  const { openNotes } = preview;
  return (
    <>
      <div className="stack">
        <Check checked={includeTitlePage} onChange={(included) => onChange({ includeTitlePage: included })}>
          Include title page
        </Check>
        <BannerCheckbox value={banner ?? preview.banner} onChange={(shown) => onChange({ banner: shown })} />
        <Check
          checked={includeNotes && openNotes > 0}
          disabled={openNotes === 0}
          title={openNotes === 0 ? 'This book has no open comments' : undefined}
          onChange={(included) => onChange({ includeNotes: included })}
        >
          Include open comments{openNotes > 0 && ` (${openNotes})`} — {COMMENTS_AS[format]}
        </Check>
      </div>
      <div className="form">
        {(format === 'docx' || format === 'odt') && (
          <Field label="Page size">
            <Select value={docPage} options={DOC_PAGE_SIZES} onChange={(size) => onChange({ docPage: size })} />
          </Field>
        )}
        <Field label="Scene breaks">
          <Select value={sceneBreaks} options={SCENE_BREAKS} onChange={(style) => onChange({ sceneBreaks: style })} />
        </Field>
      </div>
    </>
  );
}
