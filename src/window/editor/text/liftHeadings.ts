/** A list cannot hold headings, except in a quote: moves them out of theirs, which is parted there. */
export function liftHeadings(body: HTMLElement): void {
  for (const heading of body.querySelectorAll('li :is(h1, h2, h3)')) {
    if (heading.closest('li, blockquote')!.matches('blockquote')) continue;
    const list = outermostList(heading);
    heading.closest('li')!.dataset.parted = ''; // so that both halves of it can be found
    const behind = document.createRange();
    behind.setStartAfter(heading);
    behind.setEndAfter(list);
    const rest = behind.extractContents().firstElementChild!;
    list.after(heading, rest);
    const count = list.childElementCount;
    for (const half of body.querySelectorAll<HTMLElement>('[data-parted]')) {
      delete half.dataset.parted;
      removeEmptied(half, body);
    }
    if (list instanceof HTMLOListElement && rest instanceof HTMLOListElement) rest.start = list.start + count;
  }
}

function outermostList(element: Element): Element {
  let list = element.closest('ul, ol')!;
  for (let outer: Element | null = list; outer; outer = outer.parentElement!.closest('ul, ol')) list = outer;
  return list;
}

/** Takes away an item that nothing is left of, and a list of which that was all. */
function removeEmptied(item: Element, body: Element): void {
  let element: Element | null = item;
  while (element && element !== body && !element.textContent.trim()) {
    const parent: Element | null = element.parentElement;
    element.remove();
    element = parent;
  }
}
