/** A key press as a menu writes it: "Ctrl+Shift+E". The Command key counts as Ctrl. */
export function keyName(event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>): string {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
  const isLetter = /^\p{L}$/u.test(key);
  return [
    (ctrlKey || metaKey) && 'Ctrl',
    altKey && 'Alt',
    shiftKey && (isLetter || key.length > 1) && 'Shift', // a sign has it in itself
    isLetter ? key.toUpperCase() : key,
  ]
    .filter(Boolean)
    .join('+');
}

/** Whether a key press writes a character. It is for no menu, and need not wait until all of them were looked through. */
export const isTyped = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  key.length === 1 && !ctrlKey && !metaKey && !altKey;

/** "&File" taken apart: what stands before the letter that opens it, the letter, and the rest. */
export function mnemonic(label: string): [before: string, letter: string, after: string] {
  const at = label.indexOf('&');
  return at < 0 ? [label, '', ''] : [label.slice(0, at), label.slice(at + 1, at + 2), label.slice(at + 2)];
}
