import type { StateCore, Token } from 'markdown-it';
import { normalizeFigure, parseFigureTitle } from '../images/figure.ts';
import type { Figure } from '../types.ts';

/** The line of a page break. */
export const PAGE_BREAK_MD = '\\newpage';
/** The line of an empty paragraph that the writer wants. */
export const BLANK_LINE_MD = '&nbsp;';

/** Core rule: top-level paragraphs that are a picture, a page break or a blank line become one token of their own. */
export function bookBlocks(state: StateCore): void {
  const { tokens } = state;
  let kept = 0;
  for (let at = 0; at < tokens.length; at++) {
    const token = tokens[at]!;
    const block = token.type === 'paragraph_open' && token.level === 0 ? bookBlock(state, tokens[at + 1]!) : undefined;
    if (block) {
      block.map = token.map;
      // The paragraph's text and end.
      at += 2;
    }
    tokens[kept++] = block ?? token;
  }
  tokens.length = kept;
}

function bookBlock({ Token }: StateCore, inline: Token): Token | undefined {
  const image = loneImage(inline.children ?? []);
  if (image) {
    const token = blockToken(Token, 'figure', 'figure');
    token.meta = { figure: figureOf(image), title: titleOf(image) };
    token.children = image.children;
    return token;
  }
  // The text as typed: a "\newpage" or "&nbsp;" that is meant as words has a backslash of its own.
  const typed = inline.content.trim();
  if (typed === PAGE_BREAK_MD) return blockToken(Token, 'page_break', 'div');
  return typed === '' || /^&(?:nbsp|#160);$/i.test(typed) ? blockToken(Token, 'blank_line', 'p') : undefined;
}

function blockToken(TokenClass: StateCore['Token'], type: string, tag: string): Token {
  const token = new TokenClass(type, tag, 0);
  token.block = true;
  return token;
}

function loneImage(children: readonly Token[]): Token | undefined {
  let image: Token | undefined;
  for (const child of children) {
    if (child.type === 'image' && !image) image = child;
    else if (child.type !== 'softbreak' && (child.type !== 'text' || child.content.trim())) return undefined;
  }
  return image;
}

const titleOf = (image: Token): string => String(image.attrGet('title') ?? '');

/** The picture of an `image` token. */
export function figureOf(image: Token): Figure {
  const caption = plainText(image.children ?? []);
  return normalizeFigure({
    src: decodedAddress(String(image.attrGet('src') ?? '')),
    caption: caption || image.content,
    ...parseFigureTitle(titleOf(image)),
  });
}

/** A description without its marks; a line break parts words as a blank does. */
const plainText = (tokens: readonly Token[]): string =>
  tokens
    .map((token) => {
      if (token.type === 'softbreak' || token.type === 'hardbreak') return ' ';
      return token.type === 'image' ? plainText(token.children ?? []) : token.content;
    })
    .join('');

function decodedAddress(address: string): string {
  try {
    return decodeURI(address);
  } catch {
    return address;
  }
}

/** The picture that a `figure` token carries. */
export const figureIn = (token: Token): Figure => token.meta?.figure as Figure;
/** The title of a `figure` token's image as written. */
export const figureTitleIn = (token: Token): string => String(token.meta?.title ?? '');
