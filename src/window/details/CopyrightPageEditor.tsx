import './copyright.css';
import type { CSSProperties, ReactNode } from 'react';
import type { BookDetailsForm } from '../../shared/book/bookDetails/index.ts';
import {
  COPYRIGHT_HOLDERS,
  type CopyrightOptions,
  copyrightBlocks,
  DEFAULT_FICTION_STATEMENT,
  DEFAULT_RIGHTS_STATEMENT,
  lccnWarning,
  MARROWLEAF_STATEMENT,
  MARROWLEAF_WEBSITE,
} from '../../shared/book/copyright.ts';
import { previewPcn } from '../../shared/book/pcn.ts';
import type { Manifest } from '../../shared/book/types.ts';
import type { ExportPreview } from '../../shared/export/types.ts';
import { Check } from '../kit/Check.tsx';
import { Field, Select, TextField } from '../kit/Field.tsx';
import { TextArea } from '../kit/TextArea.tsx';
import { ContributorListEditor } from './ContributorListEditor.tsx';
import { ControlNumberBox } from './ControlNumberBox.tsx';
import { CopyrightPreview } from './CopyrightPreview.tsx';
import type { FormEdits } from './formEdits.ts';
import { IsbnListEditor } from './IsbnListEditor.tsx';

interface CopyrightPageEditorProps extends FormEdits {
  form: BookDetailsForm;
  /** The book's record, for what the form does not hold. */
  m: Manifest;
  preview?: Pick<ExportPreview, 'pcn' | 'pcnReused' | 'pcnMode'> | undefined;
  /** The preview stands under the form and not beside it. */
  stacked?: boolean;
  /** Stands in place of the list of ISBNs. */
  isbnField?: ReactNode;
  blockOpts?: CopyrightOptions;
  previewNote?: string;
  pageStyle?: CSSProperties;
}

/** Everything that the copyright page prints, with the page as it comes out of it. */
export function CopyrightPageEditor(props: CopyrightPageEditorProps) {
  const { form, m, preview, stacked, blockOpts, pageStyle } = props;
  const { previewNote = 'Inserted after the title page in every export when it has content.' } = props;
  const pcn = form.pcnEnabled ? previewPcn(form, preview) : '';
  return (
    <div className={stacked ? 'copyright-editor' : 'copyright-editor form-and-aside'}>
      <div className="form">
        <TitleLines {...props} />
        <CopyrightLine {...props} />
        <Publication {...props} />
        <Statements {...props} />
        <ControlNumberBox form={form} edits={props} preview={preview} />
      </div>
      <CopyrightPreview
        blocks={copyrightBlocks({ ...m, ...form }, { pcn, ...blockOpts })}
        note={previewNote}
        pageStyle={pageStyle}
      />
    </div>
  );
}

function TitleLines({ form, put }: CopyrightPageEditorProps) {
  const subtitle = form.subtitle.trim();
  return (
    <fieldset className="stack wide">
      <legend className="label">Title</legend>
      <Check checked={form.copyrightShowTitle} onChange={(shown) => put({ copyrightShowTitle: shown })}>
        Show the book title
      </Check>
      <Check
        className="indent"
        checked={form.copyrightShowSubtitle && !!subtitle}
        disabled={!form.copyrightShowTitle || !subtitle}
        title={subtitle ? undefined : 'This book has no subtitle (Book details → Book)'}
        onChange={(shown) => put({ copyrightShowSubtitle: shown })}
      >
        Show the subtitle {subtitle && <i className="muted">({subtitle})</i>}
      </Check>
    </fieldset>
  );
}

function CopyrightLine({ form, put, putIn, set }: CopyrightPageEditorProps) {
  const { copyrightHolder, rightsStatement } = form;
  const isHidden = !form.copyrightShowLine;
  return (
    <fieldset className="form wide">
      <legend className="label">Copyright line</legend>
      <Check className="wide" checked={!isHidden} onChange={(shown) => put({ copyrightShowLine: shown })}>
        Show the copyright line <i className="muted">(Copyright © year and holder)</i>
      </Check>
      <Field label="Copyright holder">
        <Select
          value={copyrightHolder}
          options={COPYRIGHT_HOLDERS}
          disabled={isHidden}
          onChange={(holder) => put({ copyrightHolder: holder })}
        />
      </Field>
      <TextField
        label="Copyright year"
        placeholder={String(new Date().getFullYear())}
        disabled={isHidden}
        value={form.copyrightYear}
        onChange={set('copyrightYear')}
      />
      {copyrightHolder === 'publisher' && !form.publisher.trim() && (
        <p className="caption wide">No publisher set (Book details → Book), so the author is used.</p>
      )}
      {copyrightHolder === 'custom' && (
        <TextField
          label="Copyright holder name"
          wide
          placeholder="e.g. Silver Lantern LLC"
          disabled={isHidden}
          value={form.copyrightHolderCustom}
          onChange={set('copyrightHolderCustom')}
        />
      )}
      <div className="stack wide">
        <Check checked={rightsStatement.enabled} onChange={(enabled) => putIn('rightsStatement', { enabled })}>
          Include a rights statement
        </Check>
        {rightsStatement.enabled && (
          <div className="with-reset">
            <input
              className="input"
              aria-label="Rights statement"
              placeholder={DEFAULT_RIGHTS_STATEMENT}
              value={rightsStatement.text}
              onChange={({ target }) => putIn('rightsStatement', { text: target.value })}
            />
            {rightsStatement.text.trim() !== DEFAULT_RIGHTS_STATEMENT && (
              <button
                type="button"
                className="link"
                onClick={() => putIn('rightsStatement', { text: DEFAULT_RIGHTS_STATEMENT })}
              >
                Reset
              </button>
            )}
          </div>
        )}
      </div>
    </fieldset>
  );
}

function Publication({ form, put, set, isbnField }: CopyrightPageEditorProps) {
  return (
    <>
      <div className="form edition wide">
        <TextField
          label="Edition"
          placeholder="e.g. First Edition"
          disabled={!form.copyrightShowEdition}
          value={form.edition}
          onChange={set('edition')}
        />
        <TextField
          label={
            <>
              LCCN <i>(Library of Congress Control Number)</i>
            </>
          }
          placeholder="2026912345"
          warning={lccnWarning(form.lccn)}
          value={form.lccn}
          onChange={set('lccn')}
        />
        <Check
          className="wide"
          checked={form.copyrightShowEdition}
          onChange={(shown) => put({ copyrightShowEdition: shown })}
        >
          Show the edition on the copyright page
        </Check>
      </div>
      <fieldset className="stack wide">
        <legend className="label">Co-authors and contributors</legend>
        <ContributorListEditor value={form.contributors} onChange={(contributors) => put({ contributors })} />
      </fieldset>
      {isbnField ?? (
        <fieldset className="stack wide">
          <legend className="label">ISBNs</legend>
          <IsbnListEditor value={form.isbns} onChange={(isbns) => put({ isbns })} />
        </fieldset>
      )}
    </>
  );
}

function Statements({ form, put, putIn, set }: CopyrightPageEditorProps) {
  const { fictionStatement } = form;
  const website = MARROWLEAF_WEBSITE && ` and ${MARROWLEAF_WEBSITE}`;
  return (
    <>
      <div className="stack wide">
        <Check checked={fictionStatement.enabled} onChange={(enabled) => putIn('fictionStatement', { enabled })}>
          Include a “work of fiction” statement
        </Check>
        {fictionStatement.enabled && (
          <>
            <TextArea
              className="input"
              rows={4}
              aria-label="“Work of fiction” statement"
              value={fictionStatement.text}
              onChange={({ target }) => putIn('fictionStatement', { text: target.value })}
            />
            <button
              type="button"
              className="link small"
              onClick={() => putIn('fictionStatement', { text: DEFAULT_FICTION_STATEMENT })}
            >
              Reset to the standard wording
            </button>
          </>
        )}
      </div>
      <Field
        wide
        label={
          <>
            Additional copyright-page text <i>(credits, permissions, printing line…)</i>
          </>
        }
      >
        <TextArea
          className="input"
          rows={3}
          placeholder={'Cover design by …\nPrinted in the United States of America'}
          value={form.copyrightMisc}
          onChange={set('copyrightMisc')}
        />
      </Field>
      <Check
        className="wide"
        checked={form.marrowleafStatement}
        onChange={(included) => put({ marrowleafStatement: included })}
      >
        Include “{MARROWLEAF_STATEMENT}”{website} at the bottom of the page
      </Check>
    </>
  );
}
