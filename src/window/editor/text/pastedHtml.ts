import { liftHeadings } from './liftHeadings.ts';

/** What other programs put on the clipboard, in the blocks that a chapter has. */
export function chapterHtml(pasted: string): string {
  const { body } = new DOMParser().parseFromString(pasted, 'text/html');
  liftHeadings(body);
  for (const cell of body.querySelectorAll('td, th')) cell.replaceWith(asBlock(cell)); // or their words would run together
  for (const lineBreak of body.querySelectorAll('br'))
    if (isEmptyLine(lineBreak)) lineBreak.replaceWith(newParagraph());
  return body.innerHTML;
}

function asBlock(cell: Element): Element {
  const block = document.createElement('div');
  block.append(...cell.childNodes);
  return block;
}

const newParagraph = () => document.createElement('p');

/** Some word processors write an empty paragraph as a line break between the others. */
const isEmptyLine = ({ previousSibling, nextElementSibling, nextSibling }: Element): boolean =>
  previousSibling?.nodeName === 'P' &&
  nextSibling === nextElementSibling &&
  /^(?:P|BR)$/.test(nextSibling?.nodeName ?? '');
