import {
  addText,
  type ImportParagraph,
  type ImportRun,
  paragraphOf,
  type ReaderResult,
} from '../../../../shared/import/paragraphs.ts';
import { type CharacterLook, characterLooks, type Looks, type ParagraphLook, paragraphLooks } from './properties.ts';
import { type DocStyle, stylesOf } from './styles.ts';
import { piecesOf } from './text.ts';
import { openWordFile } from './wordFile.ts';

/** Reads a document of Word 97 to 2003: its main text with headings and looks, but without pictures and notes. */
export function readDoc(bytes: Buffer): ReaderResult {
  const file = openWordFile(bytes);
  const characters = characterLooks(file.document, file.characters);
  const reader = new TextReader(stylesOf(file.styles), paragraphLooks(file.document, file.paragraphs));
  let last = 0;
  for (const { text, start, width } of piecesOf(file))
    for (let at = 0; at < text.length; at++) {
      last = start + at * width;
      reader.read(text.charAt(at), last, characters);
    }
  reader.endParagraph(last, true);
  return { paras: reader.paras, coreTitle: '', coreAuthor: '', notes: reader.notes, graphics: reader.graphics };
}

/** The characters that control the text. */
const FIELD_BEGIN = '\x13';
const FIELD_RESULT = '\x14';
const FIELD_END = '\x15';
const PARAGRAPH_END = '\r';
const CELL_END = '\x07';
const PAGE_BREAK = '\f';
const LINE_BREAK = '\v';
const NOTE = '\x02';
/** A picture in the text, and one or a text box that hangs on its paragraph. */
const GRAPHICS = '\x01\x08';
const SIGNS: Record<string, string> = { '\t': ' ', '\x1e': '-' };

class TextReader {
  readonly paras: ImportParagraph[] = [];
  notes = 0;
  /** Pictures and text boxes. */
  graphics = 0;
  readonly #styles: readonly (DocStyle | undefined)[];
  readonly #paragraphs: Looks<ParagraphLook>;
  #runs: ImportRun[] = [];
  /** The fields around the place that is read: whether their result has begun. */
  #fields: boolean[] = [];
  /** A page has ended, and the next text begins a new one. */
  #isBreakWaiting = false;
  /** Nothing stands in the paragraph under way, not even a page break, and it ends no cell of a table. */
  #isEmpty = true;
  /** Empty paragraphs since the last text. */
  #empty = 0;

  constructor(styles: readonly (DocStyle | undefined)[], paragraphs: Looks<ParagraphLook>) {
    this.#styles = styles;
    this.#paragraphs = paragraphs;
  }

  read(character: string, position: number, characters: Looks<CharacterLook>): void {
    if (character === FIELD_BEGIN) this.#fields.push(false);
    else if (character === FIELD_RESULT) this.#fields.splice(-1, 1, true);
    else if (character === FIELD_END) this.#fields.pop();
    else if (character === PARAGRAPH_END || character === CELL_END) {
      if (character === CELL_END || characters(position).isGone) this.#isEmpty = false;
      this.endParagraph(position);
    } else this.#readText(character, position, characters(position));
  }

  #readText(character: string, position: number, look: CharacterLook): void {
    if (look.isGone) return;
    if (character === PAGE_BREAK) {
      if (this.#runs.some(({ text }) => text?.trim())) this.endParagraph(position);
      this.#isBreakWaiting = true;
      this.#isEmpty = false;
    } else if (this.#fields.includes(false)) return;
    else if (character === NOTE) this.notes++;
    else if (GRAPHICS.includes(character)) {
      this.graphics++;
      this.#isEmpty = false;
    } else if (character === LINE_BREAK) this.#runs.push({ br: true });
    else addText(this.#runs, character < ' ' ? (SIGNS[character] ?? '') : character, look);
  }

  endParagraph(position: number, isLast = false): void {
    const { center, pageBreakBefore, outline, isDropCap, istd } = this.#paragraphs(position);
    if (isDropCap && !isLast) return;
    const { name = '', sti = 0 } = this.#styles[istd] ?? {};
    const para = paragraphOf(this.#runs, {
      level: outline ?? levelOf(sti),
      styleName: name,
      center,
      pageBreakBefore: pageBreakBefore || this.#isBreakWaiting,
      emptyBefore: this.#empty,
      ...(sti >= 19 && sti <= 27 && { tocEntry: true }),
    });
    this.#runs = [];
    if (para.text.trim()) {
      this.paras.push(para);
      this.#isBreakWaiting = false;
      this.#empty = 0;
    } else {
      this.#isBreakWaiting ||= pageBreakBefore;
      if (this.#isEmpty) this.#empty++;
    }
    this.#isEmpty = true;
  }
}

/** Word's own headings and its title, by their numbers. */
function levelOf(sti: number): number | null {
  if (sti === 62) return 0;
  return sti >= 1 && sti <= 9 ? sti : null;
}
