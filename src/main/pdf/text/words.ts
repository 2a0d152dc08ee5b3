import { LineBreaker } from 'linebreak';
import type { Run, TextRun } from '../../../shared/book/types.ts';
import type { ReferenceNote } from '../../../shared/references/bookReferences.ts';
import type { FontKey, LayoutWord, SetWord, WordPiece } from '../pages.ts';
import type { Measurer } from './measurer.ts';

/** Points per inch. */
export const PT = 72;
/** Superscripts and subscripts, as parts of the text's size: their own size, how far they rise and drop. */
export const SUP_SIZE = 0.62;
export const SUP_RISE = 0.36;
export const SUB_DROP = 0.14;
/** The size of notes and of the list of sources, as a part of the text's size. */
export const NOTE_SIZE = 0.8;

/** Small capitals are imitated, since few fonts have them: smaller capitals, a little apart. */
const SMALL_CAPS = { size: 0.8, spacing: 0.4 };
/** The longest web address that is never broken. */
const WHOLE_ADDRESS = 24;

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
export const styleOf = (run: Pick<TextRun, 'b' | 'i'>, invertItalic = false): string => {
  const italic = Boolean(run.i) !== invertItalic;
  if (run.b) return italic ? 'BI' : 'B';
  return italic ? 'I' : 'R';
};

/** A note's number as it stands before the note itself: "1.", "a.", but a bare symbol. */
export const noteLabel = (note: Pick<ReferenceNote, 'markers'>, marker: string): string =>
  note.markers === 'symbols' ? marker : `${marker}.`;

/** The words of a paragraph, measured. */
export function tokenize(runs: readonly Run[], options: TokenizeOptions): LayoutWord[] {
  const { size, M, invertItalic = false, smallCapsWords = 0, face = '', urls = false } = options;
  const words: LayoutWord[] = [];
  let pieces: WordPiece[] = [];
  let smallCapsLeft = smallCapsWords;
  const endWord = (noSpaceAfter = false) => {
    if (pieces.length === 0) return;
    words.push(wordOf(pieces, noSpaceAfter));
    pieces = [];
    smallCapsLeft -= 1;
  };
  for (const run of runs) {
    if (run.br) {
      endWord();
      words.push({ br: true });
    }
    if (!run.text) continue;
    const font = face + styleOf(run, invertItalic);
    const isPlain = !run.sup && !run.sub && !run.ref && !run.label;
    const known = wholeWords(M, font, size);
    const addPiece = (text: string) => {
      if (smallCapsLeft > 0 && !run.sup && !run.sub) pieces.push(...smallCapitals(text, font, size, M));
      else pieces.push(pieceOf(run, text, font, size, M));
    };
    const stretches = run.text.split(/[ \t\n]+/);
    const last = stretches.length - 1;
    for (let at = 0; at <= last; at++) {
      const stretch = stretches[at]!;
      if (at > 0) endWord();
      if (!stretch) continue;
      const mayBreak = urls || MAY_BREAK.test(stretch);
      // Nearly every word: plain text with a space on both sides.
      if (isPlain && !mayBreak && at < last && pieces.length === 0 && smallCapsLeft <= 0) {
        let word = known.get(stretch);
        if (!word) {
          word = wordOf([pieceOf(run, stretch, font, size, M)]);
          known.set(stretch, word);
        }
        words.push(word);
        continue;
      }
      for (const [cut, text] of (mayBreak ? cutStretch(stretch, urls) : [stretch]).entries()) {
        if (cut > 0) endWord(true);
        if (text) addPiece(text);
      }
    }
  }
  endWord();
  return words;
}

const measuredWords = new WeakMap<Measurer, Map<string, Map<string, SetWord>>>();

/** The words of plain text that a layout run has measured in a face at a size; a book repeats most of its words. */
function wholeWords(M: Measurer, font: FontKey, size: number): Map<string, SetWord> {
  const ofRun = measuredWords.get(M) ?? new Map<string, Map<string, SetWord>>();
  measuredWords.set(M, ofRun);
  const key = `${font} ${size}`;
  const words = ofRun.get(key) ?? new Map<string, SetWord>();
  ofRun.set(key, words);
  return words;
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

function pieceOf(run: TextRun, text: string, font: FontKey, textSize: number, M: Measurer): WordPiece {
  const small = run.sup || run.sub;
  const size = small ? textSize * SUP_SIZE : textSize;
  const piece = { font, size, text, w: M.width(font, size, text) };
  if (!small && !run.ref && !run.label) return piece;
  return {
    ...piece,
    ...(small && { rise: run.sup ? textSize * SUP_RISE : -textSize * SUB_DROP }),
    ...(run.ref && { ref: run.ref }),
    ...(run.label && { label: run.label }),
  };
}

function smallCapitals(text: string, font: FontKey, textSize: number, M: Measurer): WordPiece[] {
  const cs = SMALL_CAPS.spacing;
  const stretches = text.match(/\p{Ll}+|\P{Ll}+/gu) ?? [];
  return stretches.map((stretch, at) => {
    const lower = /^\p{Ll}/u.test(stretch);
    const size = lower ? textSize * SMALL_CAPS.size : textSize;
    const capitals = lower ? stretch.toUpperCase() : stretch;
    // Between two stretches of a word the letters stand as far apart as inside them.
    const after = at < stretches.length - 1 ? cs : 0;
    return { font, size, text: capitals, w: M.width(font, size, capitals, cs) + after, cs };
  });
}

/** After a dash, unless it ends its clause: no line begins with a closing quotation mark or another dash. */
const AFTER_DASH = /(?<=[\u2013\u2014])(?![\u2013\u2014\p{Pf}\p{Pe}.,;:!?\u2026])(?=.*[\p{L}\p{N}])/u;
const ADDRESS = /^\(?https?:|^(?:www\.|doi:)/i;
const IN_ADDRESS = /(?<=[\u2013\u2014/.\-_?&=#])(?=.)/u;
const CJK =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Bopomofo}\u3000-\u303f\u30fb\u30fc\uff00-\uffef]/u;
const MAY_BREAK = /[\u2013\u2014\u2e80-\u9fff\uf900-\uffef\ud800-\udfff]/;

/** A stretch of text without spaces, cut where a line may break. */
function cutStretch(stretch: string, urls: boolean): string[] {
  if (urls && stretch.length > WHOLE_ADDRESS && ADDRESS.test(stretch) && /[/.]/.test(stretch)) {
    return stretch.split(IN_ADDRESS);
  }
  return stretch.split(AFTER_DASH).flatMap(cutIdeographs);
}

/** Chinese and Japanese text breaks between its characters, where the Unicode line breaking rules allow it. */
function cutIdeographs(text: string): string[] {
  if (!CJK.test(text)) return [text];
  const cuts: string[] = [];
  let start = 0;
  for (const { position } of new LineBreaker(text)) {
    const beside = /.$/su.exec(text.slice(start, position))?.[0] + text.slice(position, position + 2);
    if (position < text.length && !CJK.test(beside)) continue;
    cuts.push(text.slice(start, position));
    start = position;
  }
  return cuts;
}
