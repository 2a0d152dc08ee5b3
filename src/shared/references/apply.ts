import type { Block, Run, TextRun } from '../book/types.ts';

/**
 * What a note or citation becomes at its place in the text: nothing, the marker of a note, or runs. `after` is the
 * punctuation that moves before it.
 */
export type RefOutcome = 'drop' | { note: string; after: string } | { runs: Run[]; after: string };

const isText = (run: Run | undefined): run is TextRun => run?.text !== undefined;
const BEGINS_LOOSE = /^[\s\p{P}]/u;
const CLOSING_QUOTES = '”’"\'»';

/** Runs without white space at their ends. */
export function trimEnds(runs: readonly Run[]): Run[] {
  const [first, ...rest] = runs;
  if (!first) return [];
  if (!isText(first)) return first.br ? trimEnds(rest) : [first, ...trimEnd(rest)];
  const text = first.text.trimStart();
  return text ? trimEnd([{ ...first, text }, ...rest]) : trimEnds(rest);
}

function trimEnd(runs: readonly Run[]): Run[] {
  const last = runs.at(-1);
  if (!isText(last) || last.sup) return last?.br ? trimEnd(runs.slice(0, -1)) : [...runs];
  const text = last.text.trimEnd();
  return text ? [...runs.slice(0, -1), { ...last, text }] : trimEnd(runs.slice(0, -1));
}

/** Removes the space before a marker, and before what follows a place where something was left out. */
function trimLast(runs: Run[]): void {
  const last = runs.at(-1);
  if (!isText(last) || last.sup) return;
  const text = last.text.trimEnd();
  runs.splice(-1, 1, ...(text ? [{ ...last, text }] : []));
}

/** The runs of a citation with the marks of its place; an italic title stands upright in italic text. */
const withMarks = (run: Run, { b, i, s }: Run): Run => ({
  ...run,
  ...(b && { b }),
  ...(s && { s }),
  ...(i && { i: !run.i }),
});

/** Whether an outcome is raised above the text: the marker of a note or a superscript number. */
const isMarker = (outcome: RefOutcome | undefined): outcome is Exclude<RefOutcome, 'drop'> =>
  typeof outcome === 'object' && ('note' in outcome || outcome.runs.slice(0, 1).some((run) => isText(run) && run.sup));

/** Puts the outcomes of a chapter's notes and citations into its blocks, in text order. */
export function applyOutcomes(
  blocks: Block[],
  outcomes: readonly RefOutcome[],
  markerOf: (noteId: string) => string,
): Block[] {
  let next = 0;
  for (const block of blocks) {
    if (!block.runs.some((run) => run.note || run.cite)) continue;
    const made: Run[] = [];
    const left = [...block.runs];
    let dropped = false;
    for (let run = left.shift(); run; run = left.shift()) {
      if (!run.note && !run.cite) {
        if (dropped && isText(run) && BEGINS_LOOSE.test(run.text)) trimLast(made);
        dropped = false;
        if (run.text !== '') made.push(run);
        continue;
      }
      const outcome = outcomes[next++] ?? 'drop';
      if (outcome === 'drop') {
        dropped = true;
        continue;
      }
      dropped = false;
      const following = outcomes.slice(next, next + left.length);
      if (isMarker(outcome)) {
        const moved = takePunctuation(left, outcome, following);
        trimLast(made);
        if (moved) made.push(withMarks({ text: moved }, run));
      } else standBeforePunctuation(made, left, following);
      if ('note' in outcome) made.push({ text: markerOf(outcome.note), sup: true, ref: outcome.note });
      else made.push(...outcome.runs.map((one) => withMarks(one, run)));
    }
    if (dropped) trimLast(made);
    block.runs = made;
  }
  return blocks;
}

/**
 * Takes the punctuation that moves before a marker, with the quotation marks that close after it, off the text that
 * follows. Further markers may stand between: it moves before all of them. `outcomes` are theirs.
 */
function takePunctuation(left: Run[], { after }: { after: string }, outcomes: readonly RefOutcome[]): string {
  const isRef = (run: Run | undefined) => Boolean(run?.note || run?.cite);
  let moving = after;
  let at = 0;
  let next = 0;
  for (; isRef(left[at]) || (isText(left[at]) && !left[at]?.text?.trim() && isRef(left[at + 1])); at++) {
    if (!isRef(left[at])) continue;
    const outcome = outcomes[next++] ?? 'drop';
    if (outcome === 'drop') continue;
    if (!isMarker(outcome)) return '';
    moving += outcome.after;
  }
  const text = left[at];
  if (!moving || !isText(text)) return '';
  let end = 0;
  while (moving.includes(text.text[end] ?? ' ')) end += 1;
  if (end === 0) return '';
  while (CLOSING_QUOTES.includes(text.text[end] ?? ' ')) end += 1;
  left[at] = { ...text, text: text.text.slice(end) };
  return text.text.slice(0, end);
}

/** The end of a text: its last mark, and the quotation marks that close around it. */
const TEXT_END = /([.,;:!?]?)([\p{Pi}\p{Pf}"']*)$/u;
const ENDS_WORD = /[\p{L}\p{N}\p{Pe}%][\p{Pi}\p{Pf}"']*$/u;
const NO_SPACES = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]$/u;

/**
 * Makes room for a citation in the text that was set like the marker of a note, right behind a word or its punctuation: it
 * becomes part of the sentence, and the punctuation follows it. `outcomes` are those of the markers and citations in `left`.
 */
function standBeforePunctuation(made: Run[], left: Run[], outcomes: readonly RefOutcome[]): void {
  const last = made.at(-1);
  if (!isText(last)) return;
  const [end = '', mark = '', quotes = ''] = TEXT_END.exec(last.text) ?? [];
  const word = last.text.slice(0, last.text.length - end.length);
  const before = word || (made.at(-2)?.text ?? '');
  if (NO_SPACES.test(before) || !(last.sup || ENDS_WORD.test(before) || /[.,;:!?…]$/.test(before + mark))) return;

  let at = 0;
  for (; left[at]?.cite && !isMarker(outcomes[at]); at++);
  const next = left[at]?.text ?? '';
  const isMoved =
    !last.sup &&
    ENDS_WORD.test(before) &&
    mark !== '' &&
    (quotes === '' || '.,'.includes(mark)) && // a question that is quoted stays one
    !/^[.,;:!?]/.test(next) &&
    !(mark === '.' && /^\s*\p{Ll}/u.test(next)); // the sentence goes on: it was an abbreviation
  if (isMoved) {
    made.splice(-1, 1, ...(word + quotes ? [{ ...last, text: word + quotes }] : []));
    left.splice(at, 0, { ...last, text: mark });
  }
  made.push({ text: ' ' });
}
