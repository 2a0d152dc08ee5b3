import type { Run, TextRun } from '../../../shared/book/types.ts';
import type { ReferenceNote } from '../../../shared/references/bookReferences.ts';
import { standingAlone } from '../direction.ts';
import type { FontKey, LayoutWord, SetWord, WordPiece } from '../pages.ts';
import { cutStretch, isLongAddress, joinSigns, mayBreakInside } from './cuts.ts';
import { type DirectedRun, directedRuns, isReadApart } from './directedRuns.ts';
import type { Measurer } from './measurer.ts';

/** Points per inch. */
export const PT = 72;
/** Superscripts and subscripts, as parts of the text's size: their own size, how far they rise and drop. */
const SUP_SIZE = 0.62;
export const SUP_RISE = 0.36;
const SUB_DROP = 0.14;
/** Between the markers of two notes, as a part of their size. */
const MARKER_GAP = 0.3;
/** The size of notes and of the list of sources, as a part of the text's size. */
export const NOTE_SIZE = 0.8;

/** Small capitals are imitated, since few fonts have them: smaller capitals, a little apart. */
export const SMALL_CAPS = { size: 0.8, spacing: 0.4 };

/** Characters without a shape, which old programs leave in texts: a font would print them as empty boxes. */
const CONTROL = /(?![\t\n])\p{Cc}/gu;

export interface TokenizeOptions {
  size: number;
  M: Measurer;
  invertItalic?: boolean;
  /** How many words from the start are set in small capitals. */
  smallCapsWords?: number;
  /** Family prefix of the font keys. */
  face?: string;
  /** Long web addresses may break. */
  urls?: boolean;
}

/** The face of a run: "R", "I", "B" or "BI". */
const styleOf = (run: Pick<TextRun, 'b' | 'i'>, invertItalic = false): string => {
  const italic = Boolean(run.i) !== invertItalic;
  if (run.b) return italic ? 'BI' : 'B';
  return italic ? 'I' : 'R';
};

/** The family prefix of a font key. */
export const familyOf = (font: FontKey): string => font.replace(/(?:R|BI?|I)$/, '');

/** A note's number as it stands before the note itself: "1.", "a.", but a bare symbol. */
export const noteLabel = (note: Pick<ReferenceNote, 'markers'>, marker: string): string =>
  note.markers === 'symbols' ? marker : `${marker}.`;

/** The words of a paragraph, measured. */
export function tokenize(runs: readonly Run[], options: TokenizeOptions): LayoutWord[] {
  const builder = new WordBuilder(options);
  for (const run of directedRuns(runs)) {
    if (run.br) builder.breakLine();
    else if (run.text) builder.addRun(run);
  }
  builder.endWord();
  return builder.words;
}

/** Gathers styled pieces into words: a change of style does not end a word. */
class WordBuilder {
  readonly words: LayoutWord[] = [];
  readonly #options: TokenizeOptions;
  #pieces: WordPiece[] = [];
  #smallCapsLeft: number;

  constructor(options: TokenizeOptions) {
    this.#options = options;
    this.#smallCapsLeft = options.smallCapsWords ?? 0;
  }

  breakLine(): void {
    this.endWord();
    this.words.push({ br: true });
  }

  endWord(noSpaceAfter = false): void {
    if (this.#pieces.length === 0) return;
    this.words.push(wordOf(this.#pieces, noSpaceAfter));
    this.#pieces = [];
    this.#smallCapsLeft -= 1;
  }

  addRun(run: DirectedRun & TextRun): void {
    const { face = '', invertItalic, size, M, urls = false } = this.#options;
    const font = face + styleOf(run, invertItalic);
    const known = run.sup || run.sub || run.ref || run.label || run.level ? undefined : plainWords(M, font, size);
    const stretches = joinSigns(run.text.replace(CONTROL, ''), M.language).split(/[ \t\n]+/);
    for (let at = 0; at < stretches.length; at++) {
      const stretch = stretches[at]!;
      if (at > 0) this.endWord();
      const isWhole = at < stretches.length - 1 && this.#pieces.length === 0 && this.#smallCapsLeft <= 0;
      const isAddress = urls && isLongAddress(stretch);
      const cuts = mayBreakInside(stretch, isAddress) ? cutStretch(stretch, isAddress) : undefined;
      if (known && isWhole && !cuts) {
        if (stretch) this.words.push(known(stretch));
        continue;
      }
      for (const [cut, text] of (cuts ?? [stretch]).entries()) {
        if (cut > 0) this.endWord(true);
        if (text) this.#addPiece(run, text, font, isAddress);
      }
    }
  }

  #addPiece(run: DirectedRun & TextRun, text: string, font: FontKey, isAddress: boolean): void {
    const last = this.#pieces.at(-1);
    // Two notes at one place are 1 and 2, not 12.
    if (run.ref && last?.ref) this.#pieces.splice(-1, 1, { ...last, w: last.w + MARKER_GAP * last.size });
    if (this.#smallCapsLeft > 0 && !run.sup && !run.sub && !run.level) {
      const { size, M } = this.#options;
      this.#pieces.push(...smallCapitals(text, font, size, M));
    } else {
      this.#pieces.push(pieceOf(run, text, font, this.#options, isAddress));
    }
  }
}

const measuredWords = new WeakMap<Measurer, Map<string, Map<string, SetWord>>>();

/**
 * The words of unmarked text in a face at a size. A book repeats most of its words, so each is made once in a layout
 * run and handed out again.
 */
function plainWords(M: Measurer, font: FontKey, size: number): (text: string) => SetWord {
  const ofRun = measuredWords.get(M) ?? new Map<string, Map<string, SetWord>>();
  measuredWords.set(M, ofRun);
  const key = `${font} ${size}`;
  const words = ofRun.get(key) ?? new Map<string, SetWord>();
  ofRun.set(key, words);
  return (text) => {
    let word = words.get(text);
    if (!word) {
      word = wordOf([{ font, size, text, w: M.width(font, size, text) }]);
      words.set(text, word);
    }
    return word;
  };
}

/** A word of these pieces. */
export const wordOf = (pieces: readonly WordPiece[], noSpaceAfter = false): SetWord => {
  let width = 0;
  for (const piece of pieces) width += piece.w;
  return noSpaceAfter ? { pieces, width, noSpaceAfter } : { pieces, width };
};

/** A word measured again in another face, with letter spacing `cs` where it is given. */
export function inFace(word: LayoutWord, font: FontKey, M: Measurer, cs?: number): LayoutWord {
  if (word.br) return word;
  const pieces = word.pieces.map((piece) => {
    const spacing = cs ?? piece.cs ?? 0;
    return { ...piece, font, cs: spacing, w: M.width(font, piece.size, piece.text, spacing) };
  });
  return { ...word, ...wordOf(pieces, word.noSpaceAfter) };
}

function pieceOf(
  run: DirectedRun & TextRun,
  written: string,
  font: FontKey,
  { size: textSize, M }: TokenizeOptions,
  isAddress: boolean,
): WordPiece {
  const { ref, label, level = 0 } = run;
  const small = run.sup || run.sub;
  const size = small ? textSize * SUP_SIZE : textSize;
  const text = isReadApart(run) ? written : standingAlone(written, level);
  const piece = { font, size, text, w: M.width(font, size, text) };
  if (!small && !ref && !label && !level && !isAddress) return piece;
  return {
    ...piece,
    ...(small && { rise: run.sup ? textSize * SUP_RISE : -textSize * SUB_DROP }),
    ...(ref && { ref }),
    ...(label && { label }),
    ...(level && { level }),
    ...(isAddress && { noHyphen: true }),
  };
}

function smallCapitals(text: string, font: FontKey, textSize: number, M: Measurer): WordPiece[] {
  const cs = SMALL_CAPS.spacing;
  const stretches = text.match(/\p{Ll}+|\P{Ll}+/gu) ?? [];
  return stretches.map((stretch, at) => {
    const lower = /^\p{Ll}/u.test(stretch);
    const size = lower ? textSize * SMALL_CAPS.size : textSize;
    const capitals = lower ? stretch.toLocaleUpperCase(M.language) : stretch;
    // Between two stretches of a word the letters stand as far apart as inside them.
    const after = at < stretches.length - 1 ? cs : 0;
    return { font, size, text: capitals, w: M.width(font, size, capitals, cs) + after, cs };
  });
}
