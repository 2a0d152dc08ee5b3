import { useId, useState } from 'react';
import { Field } from '../kit/Field.tsx';
import { FormButtons } from '../kit/FormButtons.tsx';
import { Modal } from '../kit/Modal.tsx';

const LEAST_LENGTH = 8;

interface PassphraseDialogProps {
  title: string;
  message: string;
  /** It is asked for twice. */
  confirm: boolean;
  onClose: () => void;
  onSubmit: (passphrase: string) => void;
}

/** Asks for the words that open a backup of the keys. */
export function PassphraseDialog({ title, message, confirm, onClose, onSubmit }: PassphraseDialogProps) {
  const form = useId();
  const [passphrase, setPassphrase] = useState('');
  const [repeated, setRepeated] = useState('');
  const [error, setError] = useState('');
  const submit = () => {
    if (passphrase.length < LEAST_LENGTH) setError(`Use at least ${LEAST_LENGTH} characters.`);
    else if (confirm && repeated !== passphrase) setError('The passphrases do not match.');
    else onSubmit(passphrase);
  };
  const field = (label: string, value: string, take: (typed: string) => void, isFirst = false) => (
    <Field label={label}>
      <input
        className="input"
        type="password"
        autoComplete="off"
        data-autofocus={isFirst || undefined}
        value={value}
        onChange={({ target }) => {
          setError('');
          take(target.value);
        }}
      />
    </Field>
  );
  return (
    <Modal
      title={title}
      width={440}
      dirty={false}
      onClose={onClose}
      footer={
        <FormButtons form={form} onCancel={onClose}>
          Continue
        </FormButtons>
      }
    >
      <form
        id={form}
        className="flow"
        onSubmit={(event) => {
          event.preventDefault();
          submit();
        }}
      >
        <p className="message muted">{message}</p>
        {field('Passphrase', passphrase, setPassphrase, true)}
        {confirm && field('Repeat passphrase', repeated, setRepeated)}
        <p className="error" role="alert">
          {error}
        </p>
      </form>
    </Modal>
  );
}
