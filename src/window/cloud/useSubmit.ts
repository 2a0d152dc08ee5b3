import { type FormEvent, useState } from 'react';
import { messageOf } from '../app/request.ts';
import { useWhileShown } from '../kit/useWhileShown.ts';

interface Submit {
  isBusy: boolean;
  /** Why the last try failed. */
  error: string;
  /** Something else is entered now. */
  clearError: () => void;
  submit: (event: FormEvent) => void;
}

/**
 * Sends what a dialog's form holds. `onDone` gets the answer, unless the dialog was closed meanwhile: then whatever comes
 * changes nothing in the window.
 */
export function useSubmit<Answer>(send: () => Promise<Answer>, onDone: (answer: Answer) => void): Submit {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const finish = useWhileShown(onDone);

  const run = async () => {
    setBusy(true);
    setError('');
    try {
      finish(await send());
    } catch (failure) {
      setError(messageOf(failure));
    }
    setBusy(false);
  };
  return {
    isBusy,
    error,
    clearError: () => setError(''),
    submit(event) {
      event.preventDefault();
      if (!isBusy) void run();
    },
  };
}
