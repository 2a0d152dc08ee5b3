import './details.css';
import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import type { DetailTab } from '../../shared/book/bookDetails/index.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { registerFlush } from '../app/flush.ts';
import { ipcInvoke } from '../app/request.ts';
import { useIpcEvent } from '../app/useIpcEvent.ts';
import { useShowError } from '../app/useShowError.ts';
import { Modal } from '../kit/Modal.tsx';
import { Loading, Spinner } from '../kit/Spinner.tsx';
import { type TabItem, TabPanel, Tabs } from '../kit/Tabs.tsx';
import { useToast } from '../kit/toast.ts';
import { DetailsMessages } from './DetailsMessages.tsx';
import { DetailsTab } from './DetailsTab.tsx';
import { isDirty } from './detailsState.ts';
import type { BookDetailsStep } from './detailsStep.ts';
import { OpenDetails } from './openDetails.ts';
import { forgetDetails, keepDetails, keptDetails } from './unsavedDetails.ts';

export interface BookDetailsDialogProps {
  bookId: string;
  onClose: () => void;
  /** Told of the saved record, and without one when only the cover has changed. */
  onSaved?: ((manifest?: Manifest) => void) | undefined;
  step?: BookDetailsStep | undefined;
}

const TITLE = 'Book details';
const WIDTH = 860;
/** Milliseconds without a further change after which what was typed is kept. */
const KEEP_DELAY = 300;

/** The dialog in which the writer edits what is known of a book, while other programs may change it too. */
export function BookDetailsDialog(props: BookDetailsDialogProps) {
  const { bookId, step, onClose } = props;
  const showError = useShowError();
  const toast = useToast();
  const [details, setDetails] = useState<OpenDetails>();

  /** What was typed before the failure came stays. */
  const giveUp = useEffectEvent((error: unknown, opened?: OpenDetails) => {
    showError(error);
    if (!opened || !isDirty(opened.getView().state)) onClose();
  });
  const draftFor = useEffectEvent((manifest: Manifest) => {
    if (step?.draft) return step.draft;
    const kept = keptDetails(bookId, manifest);
    if (kept) toast('The changes that you had not saved when the window closed are back.');
    return kept;
  });
  useEffect(() => {
    let opened: OpenDetails | undefined;
    let isClosed = false;
    const open = async () => {
      const book = await ipcInvoke('book:get', bookId);
      if (isClosed) return;
      opened = new OpenDetails({ bookId, request: ipcInvoke, book, draft: draftFor(book.manifest) });
      setDetails(opened);
      void opened.loadSeries();
      await opened.loadPreview();
    };
    open().catch((error) => isClosed || giveUp(error, opened));
    return () => {
      isClosed = true;
      opened?.close();
    };
  }, [bookId]);

  if (details) return <DetailsWindow details={details} {...props} />;
  return (
    <Modal title={TITLE} width={WIDTH} className="details" onClose={onClose}>
      <Loading />
    </Modal>
  );
}

const TABS: TabItem<DetailTab>[] = [
  { id: 'details', label: 'Book' },
  { id: 'copyright', label: 'Copyright page' },
  { id: 'references', label: 'Citations and notes' },
  { id: 'pictures', label: 'Picture captions' },
];
const STEP_TABS = TABS.slice(0, 2);

function DetailsWindow({ details, bookId, step, onSaved, onClose }: BookDetailsDialogProps & { details: OpenDetails }) {
  const toast = useToast();
  const view = useSyncExternalStore(details.subscribe, details.getView);
  const { state, tab, error, isSaving } = view;
  useIpcEvent('book:changed', (change) => details.bookChanged(change));
  useEffect(() => {
    const keep = () => keepDetails(bookId, details.getView().state);
    const stopKeeping = registerFlush(async () => {
      keep();
      return undefined;
    });
    // A page that crashes has no time to keep anything.
    let resting: ReturnType<typeof setTimeout> | undefined;
    const stopListening = details.subscribe(() => {
      clearTimeout(resting);
      resting = setTimeout(keep, KEEP_DELAY);
    });
    return () => {
      stopKeeping();
      stopListening();
      clearTimeout(resting);
      forgetDetails(bookId);
    };
  }, [bookId, details]);

  const save = async () => {
    const done = await details.save(step?.onProceed);
    if (!done) return;
    if (done.saved) {
      toast('Book details saved.', { kind: 'success' });
      onSaved?.(done.saved);
    }
    if (details.isOpen) onClose(); // or it would close the dialog that was opened since
  };

  return (
    <Modal
      title={step?.title ?? TITLE}
      width={WIDTH}
      className="details"
      dirty={isDirty(state)}
      closeOnOverlay={!step}
      onClose={step && isSaving ? undefined : onClose}
      footer={
        <>
          {step && (
            <>
              <button type="button" className="btn" disabled={isSaving} onClick={() => step.onBack(state)}>
                Back
              </button>
              <span className="gap" />
            </>
          )}
          <button type="button" className="btn" disabled={!!step && isSaving} onClick={onClose}>
            Cancel
          </button>
          <button type="button" className="btn main" aria-disabled={isSaving} onClick={save}>
            {isSaving && <Spinner />}
            {step?.proceedLabel ?? 'Save details'}
          </button>
        </>
      }
    >
      <DetailsMessages details={details} state={state} step={step} />
      <Tabs label={TITLE} tabs={step ? STEP_TABS : TABS} chosen={tab} onChoose={details.showTab} />
      <TabPanel key={tab} id={tab} inert={isSaving}>
        <DetailsTab details={details} view={view} bookId={bookId} onSaved={onSaved} />
      </TabPanel>
      <p className="error" role="alert">
        {error}
      </p>
    </Modal>
  );
}
