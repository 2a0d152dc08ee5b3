import MarkdownIt, { type Env, type Token } from 'markdown-it';
import { bookBlocks } from './bookBlocks.ts';
import { htmlRules } from './html.ts';
import { citation, noteMarker, usedLabels } from './markers.ts';
import { type NoteTable, noteDefinition } from './noteDefinition.ts';

/** What one parse learns besides its tokens. Every parse is given a new one. */
export interface ParseEnv extends Env {
  /** Present when the text defines notes. */
  notes?: NoteTable;
}

/** Deeper than this, quotes and lists are read as text: the parser itself would drop what they hold. */
const MAX_DEPTH = 60;

/**
 * The one parser of chapter text: CommonMark with strikethrough, without HTML and code, plus what a book needs. Both
 * processes read every text through it.
 */
export const md = new MarkdownIt('commonmark', { html: false, maxNesting: MAX_DEPTH + 10 });
md.enable('strikethrough').disable(['html_block', 'html_inline', 'code', 'fence', 'backticks']);
Object.assign(md.renderer.rules, htmlRules);

const { isWhiteSpace } = md.utils;
const UNDERSCORE = 0x5f;

/** Asterisks and tildes open before and close after anything but white space, so that emphasis works beside quotes. */
md.inline.State = class extends md.inline.State {
  override scanDelims(start: number, canSplitWord: boolean) {
    const marker = this.src.charCodeAt(start);
    if (marker === UNDERSCORE) return super.scanDelims(start, canSplitWord);
    let end = start + 1;
    while (end < this.posMax && this.src.charCodeAt(end) === marker) end++;
    return {
      can_open: end < this.posMax && !isWhiteSpace(this.src.charCodeAt(end)),
      can_close: start > 0 && !isWhiteSpace(this.src.charCodeAt(start - 1)),
      length: end - start,
    };
  }
};

const paragraph = md.block.ruler.getRules('').at(-1)!;

md.block.ruler.before('blockquote', 'deep_text', (state, line, endLine) =>
  state.level < MAX_DEPTH ? false : paragraph(state, line, endLine, false),
);
md.block.ruler.before('reference', 'note_def', noteDefinition, { alt: ['paragraph', 'reference'] });
md.inline.ruler.before('link', 'note_ref', noteMarker);
md.inline.ruler.before('link', 'citation', citation);
md.core.ruler.push('used_labels', usedLabels);
md.core.ruler.push('book_blocks', bookBlocks);

/** The tokens of a text; a missing one counts as empty. */
export const parse = (source: string | null | undefined, env: ParseEnv = {}): Token[] => md.parse(source ?? '', env);

/** A text as the HTML from which the chapter editor builds its document. */
export const mdToHtml = (source: string | null | undefined): string => md.render(source ?? '', {});
