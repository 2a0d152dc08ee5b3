import { type ReactNode, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { seriesNumberFault } from '../../../shared/book/series.ts';
import type { SetBook } from '../../../shared/characters/answers.ts';
import { Check } from '../../kit/Check.tsx';
import { Field } from '../../kit/Field.tsx';

interface SeriesNumberInputProps {
  book: SetBook;
  disabled?: boolean;
  /** Shown above the number, where no column of them says what it is. */
  label?: ReactNode;
  /** Answers whether the number is saved. With an error it is none, and the writer is told. */
  onSave: (number: string, error?: string) => Promise<boolean>;
}

/** A book's number in its series, which it can do without. */
export function SeriesNumberInput({ book, disabled = false, label, onSave }: SeriesNumberInputProps) {
  const { title, number, present } = book;
  const [stored, setStored] = useState(number);
  const [text, setText] = useState(number);
  const [isUnnumbered, setUnnumbered] = useState(!number);
  const input = useRef<HTMLInputElement>(null);
  const putBack = () => {
    setStored(number);
    setText(number);
    setUnnumbered(!number);
  };
  if (stored !== number) putBack();

  const save = async (typed: string, error?: string) => {
    if (!(await onSave(typed, error))) putBack();
  };
  const leave = () => {
    const typed = text.trim();
    if (typed === number) putBack();
    else void save(typed, seriesNumberFault(typed));
  };
  const turn = (isOn: boolean) => {
    if (isOn) {
      setUnnumbered(true);
      setText('');
      if (number) void save('');
    } else {
      flushSync(() => setUnnumbered(false)); // only then it takes the focus
      input.current!.focus();
    }
  };

  const box = (
    <input
      ref={input}
      className="input"
      aria-label={`Number of ${title} in the series`}
      placeholder={isUnnumbered ? undefined : 'No.'}
      value={text}
      disabled={disabled || isUnnumbered || !present}
      onChange={({ target }) => setText(target.value)}
      onBlur={leave}
      onKeyDown={({ key }) => {
        if (key === 'Enter') leave();
      }}
    />
  );
  return (
    <>
      {label ? <Field label={label}>{box}</Field> : box}
      <Check
        checked={isUnnumbered}
        disabled={disabled || !present}
        title="In the series without a number, such as a companion book"
        onChange={turn}
      >
        Unnumbered
      </Check>
    </>
  );
}
