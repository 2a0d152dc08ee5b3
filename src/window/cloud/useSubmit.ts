import { type FormEvent, useEffect, useRef, useState } from 'react';
import { messageOf } from '../app/request.ts';

interface Submit {
  isBusy: boolean;
  /** Why the last try failed. */
  error: string;
  submit: (event: FormEvent) => void;
}

/**
 * Sends what a dialog's form holds. `onDone` gets the answer, unless the dialog was closed meanwhile: then whatever comes
 * changes nothing in the window.
 */
export function useSubmit<Answer>(send: () => Promise<Answer>, onDone: (answer: Answer) => void): Submit {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  const run = async () => {
    setBusy(true);
    setError('');
    try {
      const answer = await send();
      if (isShown.current) onDone(answer);
    } catch (failure) {
      setError(messageOf(failure));
    }
    setBusy(false);
  };
  return {
    isBusy,
    error,
    submit(event) {
      event.preventDefault();
      if (!isBusy) void run();
    },
  };
}
