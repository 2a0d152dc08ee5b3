import { liftHeadings } from './liftHeadings.ts';
import { isSceneBreak } from './sceneBreak.ts';

/** What other programs put on the clipboard, in the blocks that a chapter has. */
export function chapterHtml(pasted: string): string {
  const { body } = new DOMParser().parseFromString(pasted, 'text/html');
  liftHeadings(body);
  for (const line of body.querySelectorAll('div:not([data-type])'))
    if (isLine(line)) line.replaceWith(asBlock('p', line));
  for (const cell of body.querySelectorAll('td, th')) cell.replaceWith(asBlock('div', cell)); // or their words would run together
  for (const lineBreak of body.querySelectorAll('br'))
    if (isEmptyLine(lineBreak)) lineBreak.replaceWith(document.createElement('p'));
  for (const paragraph of body.querySelectorAll('p')) {
    if (isSceneBreak(paragraph.textContent)) paragraph.replaceWith(document.createElement('hr'));
    else if (!paragraph.textContent.trim() && !paragraph.querySelector('[data-type]')) paragraph.replaceChildren();
  }
  for (const note of body.querySelectorAll(NOTE_NUMBERS)) note.textContent = `[${note.textContent}]`;
  return body.innerHTML;
}

/** A word processor's numbers of notes, in the text and before the notes. Without a sign they would be part of a word. */
const NOTE_NUMBERS = 'a:is(.sdfootnoteanc, .sdendnoteanc, .sdfootnotesym, .sdendnotesym)';

function asBlock(name: 'div' | 'p', { childNodes }: Element): Element {
  const block = document.createElement(name);
  block.append(...childNodes);
  return block;
}

/** Mail and note programs write each line as a block, and an empty one with a line break in it. */
const isLine = (block: Element): boolean =>
  !block.querySelector(BLOCKS) && (block.textContent.trim() !== '' || block.querySelector('br') !== null);
const BLOCKS = 'div, p, h1, h2, h3, h4, h5, h6, ul, ol, li, table, blockquote, pre, hr, figure, img';

/** Some word processors write an empty paragraph as a line break between the others. */
const isEmptyLine = ({ previousSibling, nextElementSibling, nextSibling }: Element): boolean =>
  previousSibling?.nodeName === 'P' &&
  nextSibling === nextElementSibling &&
  /^(?:P|BR)$/.test(nextSibling?.nodeName ?? '');
