import { useEffect, useState } from 'react';
import { CROSS_REF_DESC, INDEX_CATEGORIES } from '../../../shared/book/pdfOptions/index.ts';
import type { PdfOptions } from '../../../shared/book/types.ts';
import { aiAllowed } from '../../../shared/offline.ts';
import type { IndexPreviewRow } from '../../../shared/pdf/types.ts';
import { providerChoices } from '../../ai/providerChoices.ts';
import { useApp } from '../../app/context.ts';
import { ipcInvoke } from '../../app/request.ts';
import { useIpcEvent } from '../../app/useIpcEvent.ts';
import { useShowError } from '../../app/useShowError.ts';
import { Check } from '../../kit/Check.tsx';
import { useDialogs } from '../../kit/dialogService.ts';
import { Field, Select } from '../../kit/Field.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { onSingle } from '../../kit/onSingle.ts';
import { timeAgo } from '../../kit/timeAgo.ts';
import { useToast } from '../../kit/toast.ts';
import type { OptionEdits } from '../options.ts';
import { type IndexSummary, startIndexGeneration } from './indexGeneration.ts';

interface PdfIndexSettingsProps extends Pick<OptionEdits, 'setIn'> {
  o: PdfOptions;
  bookId: string;
  /** The book is marked as fiction. */
  fiction: boolean;
  index: IndexSummary | null;
  setIndex: (index: IndexSummary | null) => void;
}

const FIRST_ROWS = 40;

/** Whether the book prints with an index: until the writer has chosen, all but fiction do. */
export const wantsIndex = ({ index }: PdfOptions, fiction: boolean): boolean => index.enabled ?? !fiction;

/** The index at the end of the book, which an AI proposes and the writer reviews. */
export function PdfIndexSettings({ o, setIn, bookId, fiction, index, setIndex }: PdfIndexSettingsProps) {
  const { bundle, settings, openSettings } = useApp();
  const dialogs = useDialogs();
  const toast = useToast();
  const [progress, setProgress] = useState<{ fraction: number; message: string }>();
  useIpcEvent('index:progress', ({ id, ...news }) => {
    if (id === bookId) setProgress((shown) => shown && { ...shown, ...news });
  });

  const isAllowed = aiAllowed(settings.offlineMode);
  const ready = providerChoices(bundle).filter((choice) => choice.ready);
  const provider = [o.index.provider, settings.defaultProvider || settings.rephraseProvider]
    .map((id) => ready.find((choice) => choice.id === id))
    .concat(ready)
    .find(Boolean);
  const models = useModels(provider?.id, isAllowed);
  const put = (changes: Partial<PdfOptions['index']>) => setIn('index', changes);

  const entries = index && index.preview.length > 0 && (
    <IndexEntries rows={index.preview} bookId={bookId} onChange={(left) => setIndex(left)} />
  );

  if (!provider) {
    const hasIndex = !!index?.entries; // one that was made on another computer prints all the same
    return (
      <>
        <div className="stack">
          <Check
            checked={hasIndex && wantsIndex(o, fiction)}
            disabled={!hasIndex}
            onChange={(enabled) => put({ enabled })}
          >
            Include an index
            <small className="caption">
              An index is generated with an AI provider. Add a provider’s API key in Settings → AI providers to{' '}
              {hasIndex ? 'generate it again' : 'enable it'}.
            </small>
          </Check>
          <button type="button" className="btn indent" onClick={() => openSettings('ai')}>
            Open Settings
          </button>
        </div>
        {entries}
      </>
    );
  }

  const model = o.index.model || provider.model;
  const generate = () =>
    startIndexGeneration(
      o,
      { provider: provider.id, model },
      { bookId, index, setIndex, put, request: ipcInvoke, dialogs, toast, showProgress: setProgress },
    );
  const hasCategories = INDEX_CATEGORIES.some(({ id }) => o.index.categories[id] !== false);
  return (
    <>
      <div className="form">
        <Check className="wide" checked={wantsIndex(o, fiction)} onChange={(enabled) => put({ enabled })}>
          Include an index at the end of the book
          {fiction && (
            <small className="caption">Off by default because this book is marked as a work of fiction.</small>
          )}
        </Check>
        <Field label="AI provider">
          <Select
            value={provider.id}
            options={ready.map(({ id, name }) => ({ id, label: name }))}
            onChange={(id) => put({ provider: id, model: '' })}
          />
        </Field>
        <Field label="Model">
          <Select
            value={model}
            options={[...new Set([model, ...models])].map((id) => ({ id, label: id || 'Provider default' }))}
            onChange={(id) => put({ model: id })}
          />
        </Field>
        <div className="stack wide">
          {INDEX_CATEGORIES.map(({ id, label, desc }) => (
            <Check
              key={id}
              title={desc}
              checked={o.index.categories[id] !== false}
              onChange={(isOn) => put({ categories: { ...o.index.categories, [id]: isOn } })}
            >
              <span className="cut">
                <b>{label}</b> — {desc}
              </span>
            </Check>
          ))}
          <Check
            title={CROSS_REF_DESC}
            checked={o.index.crossRefs !== false}
            onChange={(crossRefs) => put({ crossRefs })}
          >
            <span className="cut">
              <b>Cross-references</b> — “see” and “see also” entries pointing to the heading used.
            </span>
          </Check>
        </div>
        <p className="caption wide">
          AI providers may give different or incomplete results depending on the capabilities of the model selected.
          Review the entries before printing. The book is laid out first without an index so page numbers are known;
          page references are then found in the actual pages.
        </p>
        {progress ? (
          <Generating {...progress} bookId={bookId} />
        ) : (
          <div className="row wide">
            <button
              type="button"
              className="btn soft"
              disabled={!isAllowed || !hasCategories}
              title={isAllowed ? undefined : 'AI features are off in Settings → Offline mode'}
              onClick={() => void generate()}
            >
              {index?.entries ? 'Generate again' : 'Generate index'}
            </button>
            <span className="caption">
              {!isAllowed && 'Generating uses AI, which is off in Offline mode. '}
              {index?.entries
                ? `${index.entries} entries · ${index.model} · ${timeAgo(index.generated)}`
                : 'No index generated yet.'}
            </span>
            {!!index?.entries && <DeleteIndex bookId={bookId} onDeleted={() => setIndex(null)} />}
          </div>
        )}
      </div>
      {entries}
    </>
  );
}

function Generating({ fraction, message, bookId }: { fraction: number; message: string; bookId: string }) {
  return (
    <div className="stack wide">
      <progress value={fraction} aria-label="Generating the index" />
      <div className="row">
        <span role="status">{message}</span>
        <button type="button" className="btn" onClick={() => void ipcInvoke('index:cancel', bookId).catch(() => {})}>
          Cancel
        </button>
      </div>
    </div>
  );
}

/** The ids of a provider's models; none until it has answered. */
function useModels(provider: string | undefined, isAllowed: boolean): readonly string[] {
  const [models, setModels] = useState<readonly string[]>([]);
  useEffect(() => {
    setModels([]);
    if (!provider || !isAllowed) return;
    let isWanted = true;
    ipcInvoke('ai:listModels', provider).then(
      (reply) => {
        if (isWanted && reply.ok) setModels(reply.models.map(({ id }) => id));
      },
      () => {}, // the model in use can be chosen all the same
    );
    return () => {
      isWanted = false;
    };
  }, [provider, isAllowed]);
  return models;
}

function DeleteIndex({ bookId, onDeleted }: { bookId: string; onDeleted: () => void }) {
  const showError = useShowError();
  const remove = () => void ipcInvoke('index:clear', bookId).then(onDeleted, showError);
  return (
    <>
      <span className="gap" />
      <button type="button" className="btn quiet danger" onClick={remove}>
        Delete index
      </button>
    </>
  );
}

interface IndexEntriesProps {
  rows: readonly IndexPreviewRow[];
  bookId: string;
  onChange: (index: IndexSummary | null) => void;
}

function IndexEntries({ rows, bookId, onChange }: IndexEntriesProps) {
  const [showsAll, setShowsAll] = useState(false);
  const remove = (heading: string) => void ipcInvoke('index:removeEntry', bookId, heading).then(onChange, () => {}); // then the entry stays
  return (
    <>
      <ul className="index-entries">
        {(showsAll ? rows : rows.slice(0, FIRST_ROWS)).map(({ heading, text, subs }) => (
          <li key={text}>
            <span>
              {text}
              {subs.map((sub) => (
                <small key={sub}>{sub}</small>
              ))}
            </span>
            <button
              type="button"
              className="icon-btn"
              title="Remove this entry"
              aria-label={`Remove this entry: ${heading}`}
              onClick={onSingle(() => remove(heading))}
            >
              <Icon name="x" size={14} />
            </button>
          </li>
        ))}
      </ul>
      {rows.length > FIRST_ROWS && (
        <button type="button" className="link small" aria-expanded={showsAll} onClick={() => setShowsAll(!showsAll)}>
          {showsAll ? 'Show fewer' : `Show all ${rows.length}`}
        </button>
      )}
      <p className="caption">
        Page numbers shown here are from the layout used when generating; each export recalculates them.
      </p>
    </>
  );
}
