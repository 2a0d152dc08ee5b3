import './references.css';
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { LOCATORS } from '../../../shared/book/citations.ts';
import { bookLanguage } from '../../../shared/book/languages.ts';
import type { ReferenceFormat } from '../../../shared/book/references/formats.ts';
import { messageOf } from '../../app/request.ts';
import { useUnfinished } from '../../app/useUnfinished.ts';
import { Check } from '../../kit/Check.tsx';
import { useDialogs } from '../../kit/dialogService.ts';
import { Field, Select, TextField } from '../../kit/Field.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { Modal } from '../../kit/Modal.tsx';
import { onSingle } from '../../kit/onSingle.ts';
import { styleVariables } from '../../references/sourceFields.ts';
import { sourceLine } from '../../references/sourceLine.ts';
import { CitationPreview } from './CitationPreview.tsx';
import { CitationDraft } from './citationDraft.ts';
import { citeUses } from './citeUses.ts';
import { deleteEdited, saveCitation } from './referenceEdits.ts';
import type { EditedReference, OpenReferences } from './referencesTool.ts';
import { SourceForm } from './SourceForm.tsx';
import { SourcePicker } from './SourcePicker.tsx';
import { TypedOn } from './typedOn.ts';

interface CiteDialogProps {
  references: OpenReferences;
  edited: EditedReference;
}

/** Where the writer chooses what a citation names, and describes the sources. */
export function CiteDialog({ references, edited }: CiteDialogProps) {
  const { chapter } = references;
  const { bookId, request, session, toast } = chapter;
  const { format } = references.getView().plan;
  const lang = bookLanguage(session.getView().book?.manifest);
  const { choose } = useDialogs();
  const [draft] = useState(() => {
    const { sources, refs } = session.citations.getView();
    return new CitationDraft({
      items: edited.node?.attrs.items,
      sources,
      uses: citeUses(refs, { chapterId: chapter.chapterId, doc: edited.doc, edited: edited.node }),
      choose,
      readSources: async () => (await request('book:sources:get', bookId)).sources,
    });
  });
  const { items, current, isPicking, error } = useSyncExternalStore(draft.subscribe, draft.getView);
  const [printed, setPrinted] = useState<ReadonlySet<string>>();
  // The button stays enabled meanwhile: it gets the focus back after a question.
  const isSaving = useRef(false);
  const isDirty = draft.isDirty();
  const [typedOn] = useState(() => new TypedOn());
  useUnfinished('the citation that you are writing', () => draft.isDirty() || typedOn.isWaiting());

  useEffect(() => {
    request('references:style', format.id, lang).then(
      ({ style }) => setPrinted(styleVariables(style)),
      () => {}, // all fields count as printed
    );
  }, [request, format, lang]);

  const save = async () => {
    if (isSaving.current) return;
    isSaving.current = true;
    typedOn.take();
    try {
      const settled = await draft.settle();
      if (!settled) return;
      const { sources, base } = settled;
      const saved = await request('book:sources:set', bookId, { sources: [...sources] }, { sources: [...base] });
      session.citations.takeSources(saved.sources);
      draft.saved(settled, saved.sources);
      if (references.getView().edited !== edited) return;
      saveCitation(references, edited, settled.items);
      if (!references.getView().edited) typedOn.typeInto(chapter.editor.view);
    } catch (error) {
      toast(messageOf(error), { kind: 'error' });
    } finally {
      typedOn.stop();
      isSaving.current = false;
    }
  };
  const close = () => {
    references.closeDialog();
    typedOn.typeInto(chapter.editor.view);
  };
  const remove = () => {
    deleteEdited(references, edited);
    typedOn.typeInto(chapter.editor.view);
  };

  const source = draft.sourceOf(draft.currentItem());
  const uses = source ? draft.usesOf(source.id) : 0;
  return (
    <Modal
      title={edited.node ? 'Citation' : 'New citation'}
      width={780}
      className="cite-dialog"
      dirty={isDirty}
      onClose={close}
      footer={
        <>
          {edited.node && (
            <button type="button" className="btn quiet danger" onClick={remove}>
              Delete
            </button>
          )}
          <span className="gap" />
          <button type="button" className="btn" onClick={close}>
            Cancel
          </button>
          <button type="button" className="btn main" onClick={() => void save()}>
            OK
          </button>
        </>
      }
    >
      {(items.length > 1 || !isPicking) && <CitedSources draft={draft} />}
      {isPicking || !source ? (
        <SourcePicker draft={draft} chapter={chapter} />
      ) : (
        <>
          <CitedPlace key={current} draft={draft} format={format} />
          <section>
            <div className="row">
              <h3 className="cut">{sourceLine(source)}</h3>
              <button type="button" className="link" onClick={draft.openPicker}>
                Change source
              </button>
            </div>
            <SourceForm key={source.id} source={source} format={format} printed={printed} onChange={draft.changeSource}>
              {uses > 0 && (
                <p className="caption wide">
                  Changes to the source show in every citation of it ({uses + 1} in this book).
                </p>
              )}
            </SourceForm>
          </section>
        </>
      )}
      <CitationPreview draft={draft} format={format} lang={lang} error={error} />
    </Modal>
  );
}

/** The sources that the citation names, as tabs. */
function CitedSources({ draft }: { draft: CitationDraft }) {
  const { items, current, isPicking } = draft.getView();
  const selected = useRef<HTMLButtonElement>(null);
  // What was pressed can be gone: whoever works by keyboard goes on from the source that they are at.
  useEffect(() => {
    if (document.activeElement === document.body) selected.current?.focus({ preventScroll: true });
  }, [current, isPicking, items.length]);
  return (
    <div className="chips">
      <div
        role="tablist"
        aria-label="Sources in this citation"
        aria-owns={items.map((_, at) => `cited-${at}`).join(' ')}
      />
      {items.map((item, at) => {
        const source = draft.sourceOf(item);
        return (
          <span key={at} className="chip">
            <button
              ref={at === current ? selected : undefined}
              id={`cited-${at}`}
              type="button"
              role="tab"
              className="cut"
              aria-selected={at === current}
              onClick={() => draft.goTo(at)}
            >
              {source ? sourceLine(source) : 'Choose a source'}
            </button>
            {items.length > 1 && (
              <button
                type="button"
                title="Remove from this citation"
                aria-label="Remove from this citation"
                onClick={onSingle(() => draft.removeItem(at))}
              >
                <Icon name="x" size={13} />
              </button>
            )}
          </span>
        );
      })}
      <button type="button" className="chip link" onClick={draft.addItem}>
        <Icon name="plus" size={13} />
        Add a source to this citation
      </button>
    </div>
  );
}

const LOCATOR_OPTIONS = LOCATORS.map(({ id, name }) => ({ id: id as string, label: name }));

/** What the citation says beside the name of the source. */
function CitedPlace({ draft, format }: { draft: CitationDraft; format: ReferenceFormat }) {
  const { loc, prefix, suppressAuthor } = draft.currentItem();
  const changePlace = (changes: Partial<typeof loc>) => draft.changeItem({ loc: { ...loc, ...changes } });
  return (
    <section>
      <h3>This citation</h3>
      <div className="form cited-place">
        <TextField
          label="Volume"
          placeholder="(of a work in several)"
          value={loc.volume}
          onChange={({ target }) => changePlace({ volume: target.value })}
        />
        <Field label="Points to">
          <Select value={loc.label} options={LOCATOR_OPTIONS} onChange={(label) => changePlace({ label })} />
        </Field>
        <TextField
          label="Number"
          placeholder="such as 42 or 42–44"
          value={loc.locator}
          onChange={({ target }) => changePlace({ locator: target.value })}
        />
        <div className="half">
          <TextField
            label="Words before"
            placeholder="such as see"
            value={prefix}
            onChange={({ target }) => draft.changeItem({ prefix: target.value })}
          />
        </div>
        <div className="half">
          <TextField
            label="Words after"
            placeholder="such as emphasis added"
            value={loc.rest}
            onChange={({ target }) => changePlace({ rest: target.value })}
          />
        </div>
        {format.group === 'author-date' && (
          <Check
            className="wide"
            checked={suppressAuthor}
            onChange={(isLeftOut) => draft.changeItem({ suppressAuthor: isLeftOut })}
          >
            Leave out the author’s name
            <small className="caption">(the sentence names the author already: Brenmoor says (1697, 42))</small>
          </Check>
        )}
      </div>
    </section>
  );
}
