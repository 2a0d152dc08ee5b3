import { turnSigns } from './text/turnSigns.ts';

/** Marks a field of one line whose text prints: a title or a caption. */
export const PRINTED_LINE = { 'data-printed-line': true };

const printedLine = ({ target }: Event) =>
  target instanceof HTMLElement && target.matches('[data-printed-line]')
    ? (target as HTMLTextAreaElement | HTMLInputElement)
    : undefined;

/** Types a text where the cursor is. What is put into a field in any other way ends the browser's undo there. */
const type = (text: string) => document.execCommand('insertText', false, text);

// The browser types nothing while it tells of something typed, so both wait for the end of that.

/** Several lines come into a field of one line as one. */
function joinLines(event: InputEvent): void {
  const text = event.data ?? event.dataTransfer?.getData('text/plain') ?? '';
  if (!printedLine(event) || !text.includes('\n')) return;
  event.preventDefault();
  queueMicrotask(() => type(text.replace(/(?<!\s)\s*\n\s*/g, ' ')));
}

function turnTyped(event: InputEvent | CompositionEvent): void {
  const field = printedLine(event);
  if (!field || ('inputType' in event && event.inputType !== 'insertText')) return;
  queueMicrotask(() => {
    const end = field.selectionStart!;
    const typed = field.value.slice(0, end);
    const turned = turnSigns(typed);
    if (turned === typed) return;
    let from = 0;
    while (turned[from] === typed[from]) from += 1;
    field.setSelectionRange(from, end);
    type(turned.slice(from));
  });
}

/**
 * Has the titles and captions of a screen and its dialogs take what is typed as the text of a chapter does, until the
 * answer is called.
 */
export function takePrintedLines(smartQuotes: boolean): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  document.addEventListener('beforeinput', joinLines, { signal });
  if (smartQuotes) {
    document.addEventListener('input', (event) => turnTyped(event as InputEvent), { signal });
    document.addEventListener('compositionend', turnTyped, { signal });
  }
  return () => listening.abort();
}
