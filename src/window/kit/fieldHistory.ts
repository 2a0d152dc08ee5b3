import { historyStep } from './historyStep.ts';
import { keyName } from './menuKeys.ts';

/**
 * What can be taken back in a field. The browser has one history for all fields and the text of the chapter: with nothing left
 * to take back in one place it would go on in another, out of sight, and come to an older change only by way of later ones.
 */

type Field = HTMLInputElement | HTMLTextAreaElement;

/** What stood in a field, and what was selected of it; a number has no places in it. */
interface Moment {
  text: string;
  from: number | null;
  to: number | null;
}

/** Where each step leads, the next one last. */
interface FieldHistory extends Record<'undo' | 'redo', Moment[]> {
  now: Moment;
  /** The last change, as the browser calls it, as long as others can belong to its step. */
  last: string;
  /** Whether the one that is being made does. */
  goesOn: boolean;
}

/** In characters: of a long text fewer steps are kept. */
const ROOM = 5_000_000;
const INSERTED = /^insert(?:Text|CompositionText|LineBreak)/;
const DELETED = /^delete(?!By)/;
/** Keys after which typing is a step of its own. */
const MOVES_ON = /^Ctrl\+.$|Enter|Tab|Escape|Home|End|Page|Arrow/;
/** Where the keyboard is when it is in no field: in a text, else in the search bar or the dialog around a button. */
const PLACES = '[contenteditable="true"], search, [aria-modal], body';

const histories = new WeakMap<Field, FieldHistory>();

const fieldOf = (target: EventTarget | null): Field | undefined =>
  target instanceof Element && target.matches(':is(input, textarea):read-write') ? (target as Field) : undefined;

const momentOf = ({ value, selectionStart, selectionEnd }: Field): Moment => ({
  text: value,
  from: selectionStart,
  to: selectionEnd,
});

/** What is typed on belongs to the same step, and words that are dragged go and come in one. */
function belongsTo(last: string, { inputType: change, data }: InputEvent): boolean {
  if (change === 'insertFromDrop') return last === 'deleteByDrag';
  // To bring back what was deleted must not take away first what was typed right before.
  if (!INSERTED.test(change)) return DELETED.test(last) && DELETED.test(change);
  // Words that come at once are dictated, or from an input method that composes them in a window of its own.
  const isPhrase = change === 'insertText' && data !== null && data.length > 1;
  return DELETED.test(last) || (INSERTED.test(last) && !isPhrase);
}

/** It begins anew when the program has put another text there: to take a change back would bring back what is gone. */
function historyOf(field: Field): FieldHistory {
  let history = histories.get(field);
  if (history?.now.text === field.value) return history;
  history = { undo: [], redo: [], now: momentOf(field), last: '', goesOn: false };
  histories.set(field, history);
  return history;
}

function endStep({ target }: Pick<Event, 'target'>): void {
  const field = fieldOf(target);
  if (field) historyOf(field).last = '';
}

function beforeChange(event: InputEvent): void {
  const field = fieldOf(event.target);
  if (event.inputType.startsWith('history')) takeCommand(event, field);
  else if (field) {
    const history = historyOf(field);
    history.now = momentOf(field);
    history.goesOn = belongsTo(history.last, event);
  }
}

function noteChange({ target, inputType }: InputEvent): void {
  const field = fieldOf(target);
  const history = field && histories.get(field);
  if (!history || history.now.text === field.value) return;
  const most = Math.ceil(ROOM / (field.value.length + 1));
  if (!history.goesOn) history.undo = [...history.undo, history.now].slice(-most);
  Object.assign(history, { redo: [], now: momentOf(field), last: inputType, goesOn: false });
}

function take(field: Field, step: 'undo' | 'redo'): void {
  const history = historyOf(field);
  let moment = history[step].pop();
  while (moment?.text === field.value) moment = history[step].pop(); // what was composed there has been called off
  if (!moment) return;
  history[step === 'undo' ? 'redo' : 'undo'].push(history.now);
  field.focus();
  Object.assign(history, { now: moment, last: '' });
  if (moment.from === null) typeAnew(moment.text);
  else {
    if (step === 'undo') putBack(field, moment, 'historyUndo');
    // What was selected later would go with the next letter.
    else putBack(field, { ...moment, from: moment.to }, 'historyRedo');
    showCursor(field);
  }
}

/** For a number, which is only taken over from a field where it was typed. */
function typeAnew(text: string): void {
  document.execCommand('selectAll');
  document.execCommand(text ? 'insertText' : 'delete', false, text);
}

function putBack(field: Field, { text, from, to }: Moment, inputType: string): void {
  // React has a `value` of its own on each field, and would take the text for one that it has put there.
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!.set!.call(field, text);
  field.setSelectionRange(from, to);
  field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType }));
}

/** The browser scrolls to the cursor only where the focus comes. It was never gone, so nobody is told. */
function showCursor(field: Field): void {
  const { selectionStart, selectionEnd } = field;
  const moving = new AbortController();
  const hold = (event: Event) => event.stopImmediatePropagation();
  for (const type of ['blur', 'focusout', 'focus', 'focusin'])
    window.addEventListener(type, hold, { capture: true, signal: moving.signal });
  field.setSelectionRange(selectionEnd, selectionEnd);
  field.blur();
  field.focus();
  moving.abort();
  field.setSelectionRange(selectionStart, selectionEnd);
}

/** After all others: some fields take back first what went from them into the text. */
function takeKey(event: KeyboardEvent): void {
  const field = fieldOf(document.activeElement);
  if (!field) return;
  if (MOVES_ON.test(keyName(event))) endStep({ target: field });
  const step = historyStep(event);
  if (!step || event.defaultPrevented) return;
  event.preventDefault();
  take(field, step);
}

/** What the browser would take back. A text has a history of its own; from a button, it is the last field around that. */
function takeCommand(event: InputEvent, last: Field | undefined): void {
  const isHere = document.activeElement?.closest(PLACES)?.contains(event.target as Node);
  const field = fieldOf(document.activeElement) ?? (isHere ? last : undefined);
  if (isHere && !field) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (field) take(field, event.inputType === 'historyUndo' ? 'undo' : 'redo');
}

for (const type of ['focusin', 'pointerdown', 'compositionstart']) window.addEventListener(type, endStep, true);
window.addEventListener('beforeinput', beforeChange, true);
window.addEventListener('input', (event) => noteChange(event as InputEvent), true);
window.addEventListener('keydown', takeKey);
