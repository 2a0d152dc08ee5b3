import { type ReactNode, useMemo, useState } from 'react';
import {
  type AlertOptions,
  type ChooseOptions,
  type ConfirmOptions,
  DialogContext,
  type DialogService,
  type PromptOptions,
} from './dialogService.ts';
import { Modal } from './Modal.tsx';
import { PromptDialog } from './PromptDialog.tsx';

interface PendingDialog {
  id: string;
  draw: () => ReactNode;
}

/** Draws every question that still waits for its answer, the newest on top. */
export function DialogProvider({ children }: { children: ReactNode }) {
  const [pending, setPending] = useState<PendingDialog[]>([]);

  const service = useMemo<DialogService>(() => {
    const ask = <Answer,>(draw: (answer: (value: Answer) => void) => ReactNode) =>
      new Promise<Answer>((resolve) => {
        const id = crypto.randomUUID();
        const answer = (value: Answer) => {
          resolve(value);
          setPending((all) => all.filter((dialog) => dialog.id !== id));
        };
        setPending((all) => [...all, { id, draw: () => draw(answer) }]);
      });
    return {
      confirm: (options) => ask((answer) => <ConfirmDialog {...options} onAnswer={answer} />),
      alert: (options) => ask((answer) => <AlertDialog {...options} onAnswer={() => answer(true)} />),
      prompt: (options: PromptOptions) => ask((answer) => <PromptDialog {...options} onAnswer={answer} />),
      choose: (options) => ask((answer) => <ChooseDialog {...options} onAnswer={answer} />),
    };
  }, []);

  return (
    <DialogContext value={service}>
      {children}
      {pending.map(({ id, draw }) => (
        <Drawn key={id} draw={draw} />
      ))}
    </DialogContext>
  );
}

const Drawn = ({ draw }: Pick<PendingDialog, 'draw'>) => draw();

type Answering<Options, Answer> = Options & { onAnswer: (answer: Answer) => void };

function ConfirmDialog({
  title,
  message,
  confirmLabel = 'OK',
  cancelLabel = 'Cancel',
  danger,
  defaultCancel,
  onAnswer,
}: Answering<ConfirmOptions, boolean>) {
  return (
    <Modal
      title={title}
      message={message}
      width={460}
      onClose={() => onAnswer(false)}
      footer={
        <>
          <button
            type="button"
            className="btn"
            data-autofocus={defaultCancel || undefined}
            onClick={() => onAnswer(false)}
          >
            {cancelLabel}
          </button>
          <button
            type="button"
            className={`btn ${danger ? 'danger' : 'main'}`}
            data-autofocus={!defaultCancel || undefined}
            onClick={() => onAnswer(true)}
          >
            {confirmLabel}
          </button>
        </>
      }
    />
  );
}

function AlertDialog({ title, message, confirmLabel = 'OK', danger, onAnswer }: Answering<AlertOptions, void>) {
  return (
    <Modal
      title={title}
      message={message}
      width={460}
      onClose={onAnswer}
      footer={
        <button type="button" className={`btn ${danger ? 'danger' : 'main'}`} data-autofocus onClick={() => onAnswer()}>
          {confirmLabel}
        </button>
      }
    />
  );
}

function ChooseDialog<Id extends string>({
  title,
  message,
  options,
  width = 480,
  onAnswer,
}: Answering<ChooseOptions<Id>, Id | null>) {
  const cancel = () => onAnswer(null);
  return (
    <Modal
      title={title}
      message={message && <span className="muted">{message}</span>}
      width={width}
      onClose={cancel}
      footer={
        <button type="button" className="btn" onClick={cancel}>
          Cancel
        </button>
      }
    >
      {options.map(({ id, label, detail, danger }) => (
        <button key={id} type="button" className={`option ${danger ? 'danger' : ''}`} onClick={() => onAnswer(id)}>
          <b>{label}</b>
          {detail && <span className="muted small">{detail}</span>}
        </button>
      ))}
    </Modal>
  );
}
