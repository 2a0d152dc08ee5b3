import './series.css';
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { countOf } from '../../app/format.ts';
import { ipcInvoke } from '../../app/request.ts';
import { tellSeriesChanged } from '../../app/seriesChanges.ts';
import { useShowError } from '../../app/useShowError.ts';
import { useDialogs } from '../../kit/dialogService.ts';
import { Field, Select } from '../../kit/Field.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { Modal } from '../../kit/Modal.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { useToast } from '../../kit/toast.ts';
import { useWhileShown } from '../../kit/useWhileShown.ts';
import { BookPlace } from './BookPlace.tsx';
import { MergeReviewDialog } from './MergeReviewDialog.tsx';
import { SeriesBooks } from './SeriesBooks.tsx';
import { SeriesSettings } from './SeriesSettings.tsx';
import { SeriesDesk } from './seriesDesk.ts';

interface SeriesDialogProps {
  /** The book that it is about; without one, it is about the whole bookshelf. */
  bookId?: string | undefined;
  onClose: () => void;
  onChanged: () => Promise<void>;
}

const WIDTH = 720;

/** Forms series of books, and says what the books of a series have in common. */
export function SeriesDialog({ bookId, onClose, onChanged }: SeriesDialogProps) {
  const dialogs = useDialogs();
  const toast = useToast();
  const showError = useShowError();
  const [desk] = useState(
    () =>
      new SeriesDesk({
        ...{ bookId, request: ipcInvoke, dialogs, toast },
        onChanged() {
          tellSeriesChanged();
          return onChanged();
        },
      }),
  );
  const view = useSyncExternalStore(desk.subscribe, desk.getView);
  const { isLoaded, merges, series, faults, selectedId } = view;
  const controls = useKeptFocus();

  const finish = useWhileShown(onClose);
  useEffect(() => {
    desk.load().catch((error) => {
      showError(error);
      finish();
    });
  }, [desk]);

  const close = async () => {
    (document.activeElement as HTMLElement | null)?.blur(); // what was typed last is saved when its field is left
    if (await desk.settled()) finish();
  };

  const [merge] = merges;
  if (merge)
    return (
      <MergeReviewDialog
        key={merge.bookId}
        {...merge}
        onClose={desk.cancelMerges}
        onDone={async () => void (await desk.finishMerge())}
      />
    );
  if (!isLoaded)
    return (
      <Modal title="Series" width={WIDTH} onClose={onClose}>
        <Spinner />
      </Modal>
    );
  const { selected } = desk;
  return (
    <Modal
      title="Series"
      width={WIDTH}
      dirty={false}
      onClose={close}
      footer={
        <>
          {selected && (
            <button
              type="button"
              className="btn danger quiet"
              disabled={selected.books.length > 0}
              title={
                selected.books.length
                  ? 'Take every book out of the series first: only a series with no books can be deleted.'
                  : undefined
              }
              onClick={desk.delete}
            >
              Delete series…
            </button>
          )}
          <span className="gap" />
          <button type="button" className="btn main" onClick={close}>
            Done
          </button>
        </>
      }
    >
      <div className="flow" ref={controls}>
        {bookId && <BookPlace bookId={bookId} desk={desk} view={view} />}
        {faults.map((fault) => (
          <div key={fault} className="banner warn" role="status">
            <Icon name="alert" />
            <p>{fault}</p>
          </div>
        ))}
        <div className="row manage">
          {series.length ? (
            <Field label={bookId ? 'Manage a series' : 'Series'}>
              <Select
                value={selectedId}
                options={series.map(({ id, name, books }) => ({
                  id,
                  label: `${name} (${countOf(books.length, 'book')})`,
                }))}
                onChange={desk.select}
              />
            </Field>
          ) : (
            <p className="gap muted">{!faults.length && 'No series on this bookshelf yet.'}</p>
          )}
          {selected && (
            <button type="button" className="btn" onClick={desk.rename}>
              Rename…
            </button>
          )}
          <button type="button" className="btn" onClick={desk.create}>
            <Icon name="plus" />
            New series…
          </button>
        </div>
        {selected && (
          <>
            <SeriesBooks key={`books ${selectedId}`} desk={desk} view={view} selected={selected} />
            <SeriesSettings key={`settings ${selectedId}`} desk={desk} selected={selected} />
          </>
        )}
      </div>
    </Modal>
  );
}

/** A control that moves loses the focus: it gets that back. */
function useKeptFocus() {
  const controls = useRef<HTMLDivElement>(null);
  const last = useRef<HTMLElement>(null);
  useEffect(() => {
    const noteFocus = ({ target }: FocusEvent) => {
      if (target instanceof HTMLElement && controls.current?.contains(target)) last.current = target;
    };
    document.addEventListener('focusin', noteFocus);
    return () => document.removeEventListener('focusin', noteFocus);
  }, []);
  useEffect(() => {
    if (document.activeElement === document.body) last.current?.focus({ preventScroll: true });
  });
  return controls;
}
