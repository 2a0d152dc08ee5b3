/** What the arrow keys step through: lines of the rail, from which they reach the buttons in them. */
const ROWS = '[data-rail-row]';

export const isOnScreen = (element: Element): boolean => element.getClientRects().length > 0;

const rowsOf = (body: Element): Element[] => [...body.querySelectorAll(ROWS)].filter(isOnScreen);

const buttonsOf = (row: Element): HTMLElement[] =>
  row.matches('button') ? [row as HTMLElement] : [...row.querySelectorAll('button')].filter(isOnScreen);

/** Brings a line of the rail into sight. The page beside it, which keeps room below its last line, stays where it is. */
export function showInRail(line: Element | null | undefined): void {
  const onlyRail: ScrollIntoViewOptions & { container: 'nearest' } = { block: 'nearest', container: 'nearest' };
  line?.scrollIntoView(onlyRail);
}

/** Makes one button of the rail the one that Tab reaches. */
export function setTabStop(body: Element, stop: Element | null | undefined): void {
  for (const button of body.querySelectorAll('button')) {
    const tabIndex = button === stop ? 0 : -1;
    if (button.tabIndex !== tabIndex) button.tabIndex = tabIndex;
  }
}

/** Moves the focus through the rail: up and down between its lines, left and right between the buttons of one. */
export function railKeyDown(event: KeyboardEvent, body: Element): void {
  const { key, altKey, ctrlKey, metaKey, target } = event;
  const button = target instanceof Element ? target.closest('button') : null;
  if (altKey || ctrlKey || metaKey || !button || !body.contains(button)) return;
  const rows = rowsOf(body);
  const at = rows.indexOf(button.closest(ROWS)!);
  const row = rows[at];
  if (!row) return;

  const within = buttonsOf(row);
  const place = within.indexOf(button);
  const firstIn = (next: Element | undefined) => next && buttonsOf(next)[0];
  const goals: Record<string, () => HTMLElement | undefined> = {
    ArrowDown: () => firstIn(rows[at + 1]),
    ArrowUp: () => firstIn(rows[at - 1]),
    Home: () => firstIn(rows[0]),
    End: () => firstIn(rows.at(-1)),
    ArrowRight: () => within[place + 1],
    ArrowLeft: () => within[place - 1],
  };
  const goal = Object.hasOwn(goals, key) && goals[key];
  if (!goal) return;
  event.preventDefault();
  goal()?.focus();
}

/** The place of a button's line among all that show. */
export const placeOf = (button: Element, body: Element): number => rowsOf(body).indexOf(button.closest(ROWS)!);

/** The chapter in the line at a place, or the nearest one above. Other lines add chapters, which a stray key would do. */
export function chapterAt(place: number, body: Element): HTMLElement | undefined {
  const rows = rowsOf(body);
  const isChapter = (row: Element) => row.matches('.tab-row');
  const row = rows.slice(0, place + 1).findLast(isChapter) ?? rows.find(isChapter);
  return row && buttonsOf(row)[0];
}

/** Where someone who comes to the rail wants to be: at the open chapter. */
export const currentButton = (body: Element): HTMLElement | null =>
  body.querySelector<HTMLElement>('.tab-row.current button') ??
  body.querySelector<HTMLElement>('.tab-row button') ??
  body.querySelector<HTMLElement>('button');
