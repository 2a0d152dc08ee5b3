import { flushSync } from 'react-dom';
import { commonPrefixLength, commonSuffixLength } from '../editor/marks/anchors.ts';

const FIELDS = 'input, select, textarea';

/** Where a place in a text is after the text has changed around it. */
export function placeIn(text: string, before: string, place: number): number {
  const start = commonPrefixLength(before, text);
  if (place <= start) return place;
  const end = Math.min(commonSuffixLength(before, text), Math.min(before.length, text.length) - start);
  return text.length - Math.min(before.length - place, end);
}

/** Shows what another program wrote on a page of the cast. Who writes there goes on where they were. */
export function keepPlace(show: () => void): void {
  const field = document.activeElement;
  const page = field?.closest('.entry');
  if (!page || !(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) {
    show();
    return;
  }
  const { value, selectionStart, selectionEnd } = field;
  const at = [...page.querySelectorAll(FIELDS)].indexOf(field);
  flushSync(show);
  const now = field.isConnected ? field : page.querySelectorAll(FIELDS)[at]; // some are made anew
  if (!(now instanceof HTMLInputElement || now instanceof HTMLTextAreaElement)) return;
  now.focus({ preventScroll: true });
  if (selectionStart === null || selectionEnd === null) return;
  now.setSelectionRange(placeIn(now.value, value, selectionStart), placeIn(now.value, value, selectionEnd));
}
