import { useEffect, useEffectEvent, useRef, useState } from 'react';

interface NumberFieldProps {
  title: string;
  unit: string;
  min: number;
  max: number;
  step?: number;
  value: number;
  /**
   * Takes the number typed, 0 for none, when the writer leaves the field or presses Enter, and at each step. Answers
   * what it came to.
   */
  onCommit: (typed: number) => number;
}

/** A small field for a number. What is half typed changes nothing. */
export function NumberField({ title, unit, value, onCommit, ...range }: NumberFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  const [text, setText] = useState(String(value));
  useEffect(() => setText(String(value)), [value]);
  const commit = useEffectEvent(() => setText(String(onCommit(Number(text) || 0))));
  useEffect(() => {
    // React's own change event comes with every character.
    const field = input.current!;
    const take = () => commit();
    field.addEventListener('change', take);
    return () => field.removeEventListener('change', take);
  }, []);
  return (
    <span className="number-field">
      <input
        ref={input}
        type="number"
        className="input"
        title={title}
        aria-label={title}
        value={text}
        data-half-typed={text !== String(value) || undefined}
        onChange={({ target }) => setText(target.value)}
        {...range}
      />
      {unit}
    </span>
  );
}
