/**
 * A list cannot hold headings, except in a quote: moves them out of theirs, which is parted there. Each list is gone
 * through once, however many headings it has.
 */
export function liftHeadings(body: HTMLElement): void {
  const lists = new Set<Element>();
  const parted = new Set<Element>();
  for (const heading of body.querySelectorAll('li :is(h1, h2, h3)')) {
    const around = aroundHeading(heading);
    if (!around.length) continue;
    for (const element of around) parted.add(element);
    lists.add(around.at(-1)!);
  }
  for (const list of lists) {
    for (const piece of pieces(list, parted)) list.before(piece);
    list.remove();
  }
}

/** What a heading has to leave, from the inside out: everything up to its outermost list, or to a quote in that. */
function aroundHeading(heading: Element): Element[] {
  const around: Element[] = [];
  let end = 0;
  for (let outer = heading.parentElement; outer && !outer.matches('blockquote, body'); outer = outer.parentElement)
    if (around.push(outer) && outer.matches('li, ul, ol')) end = around.length;
  return around.slice(0, end);
}

const isHeading = (node: Node): boolean => /^H[123]$/.test(node.nodeName);

/** An element as what is left of it before, between and behind the headings in it. One that says nothing goes. */
function pieces(element: Element, parted: ReadonlySet<Element>): Element[] {
  const found: Element[] = [];
  let part = element.cloneNode() as Element;
  const endPart = () => {
    if (!isEmptied(part)) found.push(part);
    part = element.cloneNode() as Element;
  };
  let items = 0;
  for (const child of [...element.childNodes]) {
    if (child.nodeName === 'LI') items++;
    for (const piece of parted.has(child as Element) ? pieces(child as Element, parted) : [child]) {
      if (!isHeading(piece)) part.append(piece);
      else if (piece.textContent?.trim()) {
        endPart();
        found.push(piece as Element);
        if (part instanceof HTMLOListElement) part.start += items;
      }
    }
  }
  endPart();
  return found;
}

const isEmptied = ({ childNodes }: Element): boolean =>
  [...childNodes].every((node) => node.nodeType === Node.TEXT_NODE && !node.textContent!.trim());
