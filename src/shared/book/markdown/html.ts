import type { RendererRule } from 'markdown-it';
import { figureAttributes } from '../images/figure.ts';
import { figureIn } from './bookBlocks.ts';
import { citedItems, noteText } from './markers.ts';

const escapeAttribute = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;');

const escapeText = (text: string): string => escapeAttribute(text).replaceAll('>', '&gt;');

/** An element with the given attributes; `content` is HTML. */
function element(tag: string, attributes: Record<string, string | number>, content = ''): string {
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeAttribute(String(value))}"`);
  return `<${tag}${written.join('')}>${content}</${tag}>`;
}

/** The elements that the chapter editor reads back into its own nodes. */
export const htmlRules: Record<string, RendererRule> = {
  figure(tokens, at) {
    const figure = figureIn(tokens[at]!);
    const caption = element('figcaption', {}, escapeAttribute(figure.caption));
    return `${element('figure', figureAttributes(figure), caption)}\n`;
  },
  page_break: () => `${element('div', { 'data-type': 'page-break' })}\n`,
  blank_line: () => '<p></p>\n',
  note_ref(tokens, at) {
    const token = tokens[at]!;
    return element(
      'sup',
      { 'data-type': 'note', 'data-note-text': noteText(token) },
      escapeText(String(token.meta?.label)),
    );
  },
  cite(tokens, at) {
    const token = tokens[at]!;
    return element(
      'span',
      { 'data-type': 'cite', 'data-cite': JSON.stringify(citedItems(token)) },
      escapeText(token.content),
    );
  },
};
