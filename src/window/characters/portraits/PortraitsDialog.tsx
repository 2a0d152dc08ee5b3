import '../dialogs.css';
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import type { CastList } from '../../../shared/characters/answers.ts';
import { slugFor } from '../../../shared/characters/entry.ts';
import { portraitPrompt, styleFor } from '../../../shared/characters/portraits.ts';
import type { CharacterEntry, SetScope } from '../../../shared/characters/types.ts';
import { ipcInvoke } from '../../app/request.ts';
import { useShowError } from '../../app/useShowError.ts';
import { Check } from '../../kit/Check.tsx';
import { useDialogs } from '../../kit/dialogService.ts';
import { ErrorBanner } from '../../kit/ErrorBanner.tsx';
import { Field, Select } from '../../kit/Field.tsx';
import { Icon } from '../../kit/Icon.tsx';
import type { IconName } from '../../kit/icons.ts';
import { Modal } from '../../kit/Modal.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { TextArea } from '../../kit/TextArea.tsx';
import { useToast } from '../../kit/toast.ts';
import { useLatest } from '../../kit/useLatest.ts';
import { textField } from '../entryEdits.ts';
import { PortraitFrame } from './PortraitFrame.tsx';
import { PortraitDesk } from './portraitDesk.ts';
import { ServiceFields } from './ServiceFields.tsx';
import { StyleFields } from './StyleFields.tsx';
import { useImageModel } from './useImageModel.ts';

interface PortraitsDialogProps {
  scope: SetScope;
  set: CastList;
  /** The person's. */
  id: string;
  entry: CharacterEntry;
  /** The title of the book to begin with; empty for the main portrait. */
  startBook: string;
  /** Sets the person's own style in the entry; an empty one takes it away. Absent while the entry is edited as text. */
  onStyle?: ((style: string) => void) | undefined;
  onClose: () => void;
  /** The portraits on disk are other ones. */
  onChanged: () => Promise<void>;
}

/** A person's portraits: the main one, and in a series one for each book. */
export function PortraitsDialog(props: PortraitsDialogProps) {
  const { scope, set, id, entry, startBook, onStyle, onClose } = props;
  const toast = useToast();
  const dialogs = useDialogs();
  const showError = useShowError();
  const service = useImageModel();
  const isSeries = scope.kind === 'series';
  const name = textField(entry, 'name') || id;
  const latest = useLatest({ name, onChanged: props.onChanged });
  const [desk] = useState(() => {
    const isOfSet = isSeries && set.books.some(({ title }) => title === startBook);
    return new PortraitDesk(scope, id, isOfSet ? startBook : '', {
      ...{ request: ipcInvoke, toast, dialogs },
      name: () => latest.current.name,
      onChanged: () => latest.current.onChanged(),
    });
  });
  const { book, busy, shown, problem } = useSyncExternalStore(desk.subscribe, desk.getView);

  const portraits = set.characters.find((person) => person.id === id)?.portraits ?? [];
  const portraitOf = (title: string) => portraits.find((one) => (title ? one.book === slugFor(title) : !one.book));
  const stored = portraitOf(book);
  const [sendsMain, setSendsMain] = useState(true);
  const canSendMain = book !== '' && portraitOf('') !== undefined;
  const reference = canSendMain && sendsMain;

  const style = styleFor(set.settings.portraitStyle, entry.header);
  const built = portraitPrompt({ style, sections: entry.sections, book, reference });
  // What the writer made of the prompt holds until another one is built.
  const [{ from, prompt }, setPrompt] = useState({ from: built.prompt, prompt: built.prompt });
  if (from !== built.prompt) setPrompt({ from: built.prompt, prompt: built.prompt });

  const { provider, model } = service;
  const canMake = provider?.ready && model !== '' && prompt.trim() !== '' && !busy;
  const make = () => void desk.make({ provider: service.providerId, model, prompt, reference }, provider?.name ?? '');
  const copyPrompt = async () => {
    try {
      await navigator.clipboard.writeText(prompt);
      toast('The prompt is copied. Paste it into any image tool, then choose the picture here.', { kind: 'success' });
    } catch (error) {
      showError(error);
    }
  };

  // What was pressed is disabled meanwhile or gone, and the focus with it: whoever works by keyboard goes on here.
  const next = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (!busy && document.activeElement === document.body) next.current?.focus();
  }, [busy]);

  const footer = shown ? (
    <>
      <p className="caption">{shown.madeBy && `Made by ${shown.madeBy}. `}Nothing is saved until you keep it.</p>
      <button type="button" className="btn" disabled={busy !== ''} onClick={desk.discard}>
        Discard
      </button>
      {shown.madeBy && (
        <button type="button" className="btn" disabled={!canMake} onClick={make}>
          <BusyIcon name="refresh" isBusy={busy === 'make'} />
          Try again
        </button>
      )}
      <button ref={next} type="button" className="btn main" disabled={busy !== ''} onClick={desk.keep}>
        <BusyIcon name="check" isBusy={busy === 'save'} />
        {stored ? 'Keep, replacing the old one' : 'Keep'}
      </button>
    </>
  ) : (
    <button ref={next} type="button" className="btn" disabled={busy !== ''} onClick={onClose}>
      Close
    </button>
  );
  return (
    <Modal
      title={`${name}: portraits`}
      width={780}
      onClose={busy ? undefined : onClose}
      footer={footer}
      {...(shown && { dirty: true })}
    >
      <div className="portraits">
        <PortraitFrame desk={desk} scope={scope} name={name} stored={stored} />
        <div className="flow">
          <div className="form">
            {isSeries && set.books.length > 0 && (
              <Field label="Portrait">
                <Select
                  aria-label="Which portrait"
                  value={book}
                  disabled={busy !== ''}
                  options={[
                    { id: '', label: 'Main portrait' },
                    ...set.books.map(({ title }) => ({
                      id: title,
                      label: `For ${title}${portraitOf(title) ? ' ✓' : ''}`,
                    })),
                  ]}
                  onChange={desk.chooseBook}
                />
              </Field>
            )}
            <StyleFields
              {...{ style, isSeries, name, onStyle }}
              common={set.settings.portraitStyle}
              disabled={busy !== ''}
            />
          </div>
          {built.source ? (
            <Field
              label={
                <>
                  Prompt <i>(you can change it before it is sent)</i>
                </>
              }
            >
              <TextArea
                className="input"
                rows={6}
                value={prompt}
                disabled={busy !== ''}
                onChange={({ target }) => setPrompt({ from: built.prompt, prompt: target.value })}
              />
            </Field>
          ) : (
            <div className="banner warn">
              <Icon name="alert" />
              <p>
                There is nothing to draw from yet: write {name}’s Portrait likeness (or Physical description) first.
              </p>
            </div>
          )}
          {built.source === 'physical' && (
            <p className="caption">Portrait likeness isn’t written yet, so this uses the Physical description.</p>
          )}
          {canSendMain && (
            <Check checked={sendsMain} disabled={busy !== ''} onChange={setSendsMain}>
              Send the main portrait along, so it is the same face
            </Check>
          )}
          <ServiceFields service={service} disabled={busy !== ''} />
          <ErrorBanner kind="danger">{problem}</ErrorBanner>
          {provider?.ready && (
            <p className="caption">
              Sends this prompt{reference && ' and the main portrait'} to {provider.name}, with your key, for one
              picture. Nothing from your chapters goes with it.
            </p>
          )}
          <div className="row">
            <button type="button" className="btn quiet out" disabled={!prompt.trim()} onClick={copyPrompt}>
              <Icon name="copy" />
              Copy prompt
            </button>
            <span className="gap" />
            <button
              type="button"
              className={shown ? 'btn' : 'btn main'}
              disabled={!canMake || shown !== undefined}
              onClick={make}
            >
              <BusyIcon name="sparkle" isBusy={busy === 'make'} />
              {book ? 'Make this book’s portrait' : 'Make portrait'}
              {provider?.ready && ` with ${provider.name.replace(/\s*\([^()]*\)$/, '')}`}
            </button>
          </div>
        </div>
      </div>
    </Modal>
  );
}

const BusyIcon = ({ name, isBusy }: { name: IconName; isBusy: boolean }) =>
  isBusy ? <Spinner size={16} /> : <Icon name={name} />;
