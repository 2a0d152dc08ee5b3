import { useEffect } from 'react';
import { Icon } from '../../kit/Icon.tsx';
import { sourceLine } from '../../references/sourceLine.ts';
import type { ToolChapter } from '../chapterTools.ts';
import type { CitationDraft } from './citationDraft.ts';

interface SourcePickerProps {
  draft: CitationDraft;
  chapter: ToolChapter;
}

/** Finds a source of this book or of another one. */
export function SourcePicker({ draft, chapter }: SourcePickerProps) {
  const { query, others } = draft.getView();
  const { bookId, request } = chapter;
  const isAsked = others !== undefined;
  useEffect(() => {
    if (isAsked) return;
    request('book:sources:others', bookId).then(
      (found) => draft.takeOthers(found),
      () => draft.takeOthers([]),
    );
  }, [draft, request, bookId, isAsked]);

  const found = draft.found();
  const chosen = draft.sourceOf(draft.currentItem());
  const newSource = (
    <button type="button" className="link" onClick={draft.addSource}>
      <Icon name="plus" size={13} />
      New source
    </button>
  );
  return (
    <>
      <div className="search">
        <Icon name="search" />
        <input
          // biome-ignore lint/a11y/noAutofocus: the writer opened the picker to find something
          autoFocus
          data-autofocus
          data-no-dirty
          className="input"
          type="search"
          placeholder="Find a source by author, title or year"
          aria-label="Find a source"
          value={query}
          onChange={({ target }) => draft.find(target.value)}
        />
      </div>
      {chosen && (
        <button type="button" className="link keep" onClick={draft.closePicker}>
          <Icon name="chevronLeft" size={13} />
          Keep {sourceLine(chosen)}
        </button>
      )}
      <section className="sources">
        <div className="row">
          {found.own.length > 0 ? (
            <h3 className="label">This book</h3>
          ) : (
            <p className="muted">
              {found.others.length === 0 && (query.trim() ? 'No source matches.' : 'No sources yet. Make a new one.')}
            </p>
          )}
          {newSource}
        </div>
        {found.own.length > 0 && (
          <div className="picks">
            {found.own.map((source) => (
              <button key={source.id} type="button" className="pick" onClick={() => draft.pick(source.id)}>
                <span>{sourceLine(source)}</span>
              </button>
            ))}
          </div>
        )}
        {found.others.length > 0 && (
          <>
            <h3 className="label">
              From your other books <span className="caption">(copied into this book when you pick one)</span>
            </h3>
            <div className="picks">
              {found.others.map(({ source, title }, at) => (
                <button key={at} type="button" className="pick" onClick={() => draft.copy(source)}>
                  <span>
                    {sourceLine(source)} · {title}
                  </span>
                </button>
              ))}
            </div>
          </>
        )}
      </section>
    </>
  );
}
