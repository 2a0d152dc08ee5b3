import { useEffect, useState, useSyncExternalStore } from 'react';
import type { ReferenceFormat } from '../../../shared/book/references/formats.ts';
import { capitalFirstHtml } from '../../../shared/references/html.ts';
import type { OneCitation } from '../../../shared/references/types.ts';
import { messageOf } from '../../app/request.ts';
import { formatOneCitation } from '../../references/citationEngine.ts';
import { useCitationEngine } from '../../references/useCitationEngine.ts';
import type { CitationDraft } from './citationDraft.ts';
import { Formatted } from './Formatted.tsx';

const DELAY_MS = 150;

interface CitationPreviewProps {
  draft: CitationDraft;
  format: ReferenceFormat;
  /** The book's language. */
  lang: string;
  /** What keeps the citation from being saved. */
  error: string;
}

/** The citation and its entries as they will print. */
export function CitationPreview({ draft, format, lang, error }: CitationPreviewProps) {
  const engine = useCitationEngine(format.id, lang);
  const { items, sources } = useSyncExternalStore(draft.subscribe, draft.getView);
  const [shown, setShown] = useState<OneCitation | { failure: string }>();
  useEffect(() => {
    if (!engine) return;
    const outdated = new AbortController();
    const { signal } = outdated;
    const make = async () => {
      const cited = draft.preview();
      try {
        const made = cited.length ? await formatOneCitation(engine, sources, cited, signal) : undefined;
        if (!signal.aborted) setShown(made);
      } catch (error) {
        if (!signal.aborted) setShown({ failure: messageOf(error) });
      }
    };
    const timer = setTimeout(() => void make(), DELAY_MS);
    return () => {
      clearTimeout(timer);
      outdated.abort();
    };
  }, [draft, engine, items, sources]);

  const preview = () => {
    if (!engine) return <p className="muted">Loading the format…</p>;
    if (!shown) return <p className="muted">Choose a source to see the citation.</p>;
    if ('failure' in shown) return <p className="error">{shown.failure}</p>;
    const { citation, entries } = shown;
    return (
      <dl>
        <dt>{engine.note ? 'First note' : 'In the text'}</dt>
        <dd>
          <Formatted html={engine.note ? capitalFirstHtml(citation ?? '') : (citation ?? '')} />
        </dd>
        {entries.length > 0 && (
          <>
            <dt>In {format.listTitle}</dt>
            <dd>
              <Formatted html={entries.join('')} />
            </dd>
          </>
        )}
      </dl>
    );
  };
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what many sources print is scrolled by keyboard, too
    <section className="stay cite-preview" aria-label="Preview" tabIndex={0}>
      <h3 className="caption">Preview ({format.name})</h3>
      {preview()}
      {error && (
        <p className="error" role="alert">
          {error}
        </p>
      )}
    </section>
  );
}
