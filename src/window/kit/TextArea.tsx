import { type ComponentProps, useImperativeHandle, useLayoutEffect, useReducer, useRef } from 'react';

interface TextAreaProps extends Omit<ComponentProps<'textarea'>, 'value' | 'defaultValue'> {
  value: string;
}

/**
 * A text area whose owner holds the text. Where that has other line ends than the element, React would write it in again at
 * each letter, and the cursor would go to its end.
 */
export function TextArea({ value, ref, onChange, ...props }: TextAreaProps) {
  const element = useRef<HTMLTextAreaElement>(null);
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  useImperativeHandle(ref, () => element.current!, []);
  useLayoutEffect(() => {
    const text = value.replace(/\r\n?/g, '\n'); // as the element has it
    if (element.current!.value !== text) element.current!.value = text;
  });
  return (
    <textarea
      ref={element}
      onChange={(event) => {
        onChange?.(event);
        drawAgain(); // the owner may have made the same text of what was typed
      }}
      {...props}
    />
  );
}
