import { flushSync } from 'react-dom';
import { compareTokens, isInWord, isStillSelected, placeAfter, tokensOfText, WRITING_MS } from '../kit/changes.ts';
import { endComposition } from '../kit/composition.ts';

type TextField = HTMLInputElement | HTMLTextAreaElement;

const FIELDS = 'input, select, textarea';

const isTextField = (element: Element | null | undefined): element is TextField =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;

/** Shows what another program wrote on a page of the cast. Who writes there goes on where they were. */
export function keepPlace(show: () => void): void {
  const field = document.activeElement;
  const page = field?.closest('.entry');
  if (!page || !isTextField(field)) {
    show();
    return;
  }
  endComposition(field);
  const { ariaLabel, selectionStart, selectionEnd } = field;
  const writer = writerIn(field);
  const { text, start, end } = writer;
  const alike = () => [...page.querySelectorAll(FIELDS)].filter((other) => other.ariaLabel === ariaLabel);
  const at = alike().indexOf(field);
  flushSync(show);
  const now = field.isConnected ? field : alike()[at]; // some are made anew
  if (!isTextField(now)) return;
  now.focus({ preventScroll: true });
  if (selectionStart === null || selectionEnd === null) return;
  const compared = compareTokens(tokensOfText(text), tokensOfText(now.value));
  const placeOf = (old: number, side?: 1) => placeInMoved(text, old, now.value) ?? placeAfter(compared, old, side);
  const place = placeOf(start, start < end ? 1 : undefined);
  const newEnd = Math.max(place, placeOf(end));
  const isSame = isStillSelected(text.slice(start, end), now.value.slice(place, newEnd));
  now.setSelectionRange(isSame ? place : newEnd, newEnd);
  if (start === end) keepRoom(now, roomAt(text, start, now.value, place));
  writers.set(now, { ...writer, shown: shownIn(now) });
}

/** Where the writer was last by themselves, and since when another program has changed the text around them. */
interface Writer {
  text: string;
  start: number;
  end: number;
  since: number;
}

const writers = new WeakMap<TextField, Writer & { shown: string }>();

const shownIn = ({ value, selectionStart, selectionEnd }: TextField) => `${selectionStart} ${selectionEnd} ${value}`;

/** A file may be seen half while a program writes it: who has not moved since is still where they were before. */
function writerIn(field: TextField): Writer {
  const last = writers.get(field);
  const now = performance.now();
  const hasStayed = last?.shown === shownIn(field) && now - last.since < WRITING_MS;
  return hasStayed ? last : { ...withRoom(field), since: now };
}

/** A paragraph that both texts have just once takes along who is in it, wherever it was moved. */
function placeInMoved(before: string, place: number, after: string): number | undefined {
  const linesOf = (text: string) => [...text.matchAll(/.*\S/g)];
  const own = linesOf(before).findLast(({ index }) => index <= place);
  if (!own || before.slice(own.index, place).includes('\n')) return undefined;
  const [here, there] = [before, after].map((text) => linesOf(text).filter(([line]) => line === own[0]));
  if (here!.length !== 1 || there!.length !== 1) return undefined;
  return there![0]!.index + Math.min(place - own.index, own[0].length);
}

/** Blanks, and the commas of a list, that the text before a place ends with. */
function gapBefore(text: string, place: number): string {
  let from = place;
  while (/[\s,]/.test(text.charAt(from - 1))) from--;
  return text.slice(from, place);
}

/** What parts the writer's next word from those before and behind it. */
interface Room {
  lead: string;
  tail: string;
}

/** What of that is not there any more: no file keeps a blank at the end of a text, and the word would join another one. */
function roomAt(before: string, place: number, after: string, newPlace: number): Room {
  const gap = gapBefore(before, place);
  const isGlued = !isInWord(before.charAt(place)) && isInWord(after.charAt(newPlace));
  return { lead: gap.slice(gapBefore(after, newPlace).length), tail: isGlued ? gap.at(-1) || ' ' : '' };
}

/** The room that fields still owe their writer, as long as nothing else happens in them. */
const owed = new WeakMap<TextField, Room & { value: string; place: number }>();

function roomOf(field: TextField): Room {
  const room = owed.get(field);
  const { value, selectionStart, selectionEnd } = field;
  const holds = room?.value === value && selectionStart === room.place && selectionEnd === room.place;
  return holds ? room : { lead: '', tail: '' };
}

/** The text and the selection of a field, as they were but for another program. */
function withRoom(field: TextField): { text: string; start: number; end: number } {
  const { value, selectionStart, selectionEnd } = field;
  const { lead, tail } = roomOf(field);
  const [start, end] = [selectionStart ?? 0, selectionEnd ?? 0];
  return {
    text: value.slice(0, start) + lead + tail + value.slice(start),
    start: start + lead.length,
    end: end + lead.length,
  };
}

/** Gives it back once the writer types on there, and not before: it is no edit of theirs. */
function keepRoom(field: TextField, room: Room): void {
  owed.set(field, { ...room, value: field.value, place: field.selectionStart ?? 0 });
  const typed = new AbortController();
  const give = () => {
    typed.abort();
    const { text, start } = withRoom(field);
    owed.delete(field);
    if (text === field.value) return;
    field.value = text;
    field.setSelectionRange(start, start);
  };
  if (room.lead || room.tail)
    for (const event of ['beforeinput', 'compositionstart'])
      field.addEventListener(event, give, { signal: typed.signal });
}
