import { useId, useLayoutEffect, useRef, useState } from 'react';
import type { PromptOptions } from './dialogService.ts';
import { FormButtons } from './FormButtons.tsx';
import { Modal } from './Modal.tsx';

/** Asks for one line of text. */
export function PromptDialog({
  title,
  message,
  label,
  value = '',
  placeholder,
  confirmLabel = 'OK',
  allowEmpty,
  validate,
  field,
  onAnswer,
}: PromptOptions & { onAnswer: (text: string | null) => void }) {
  const form = useId();
  const [text, setText] = useState(value);
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  // Only now: the focus comes again when the writer is back from another window, and the next letter would replace all.
  useLayoutEffect(() => input.current!.select(), []);
  const cancel = () => onAnswer(null);

  const submit = async () => {
    const answer = text.trim();
    if (busy) return;
    if (!answer && !allowEmpty) return setError('Please enter a value.');
    if (validate) {
      setBusy(true);
      const fault = await validate(answer).catch((failure) => String(failure?.message ?? failure));
      setBusy(false);
      if (fault) return setError(fault);
    }
    onAnswer(answer);
  };

  return (
    <Modal
      title={title}
      message={message && <span className="muted">{message}</span>}
      width={460}
      dirty={false}
      onClose={cancel}
      footer={
        <FormButtons form={form} busy={busy} onCancel={cancel}>
          {confirmLabel}
        </FormButtons>
      }
    >
      <form
        id={form}
        onSubmit={(event) => {
          event.preventDefault();
          submit();
        }}
      >
        <label className="field">
          {label && <span>{label}</span>}
          <input
            ref={input}
            className="input"
            aria-label={label ? undefined : title}
            aria-invalid={error ? true : undefined}
            aria-describedby={`${form}-error`}
            value={text}
            placeholder={placeholder}
            data-autofocus
            {...field}
            onChange={(event) => {
              setText(event.target.value);
              setError('');
            }}
          />
        </label>
        <p id={`${form}-error`} className="error" role="alert">
          {error}
        </p>
      </form>
    </Modal>
  );
}
