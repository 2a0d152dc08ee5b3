/** How long nothing asks for all of the text before what is out of sight may rest. */
const SETTLED_MS = 200;

/**
 * Spares the browser what it need not see of a long chapter. The first frame has only what is on the screen. The rest
 * follows right after it, so that every paragraph knows its height, and from then on is left alone until it comes into
 * sight: with each key the browser would go through all of it. Answers how to stop.
 */
export function spareOutOfSight(element: HTMLElement, text: HTMLElement): () => void {
  showFirstScreen(element);

  let timer: ReturnType<typeof setTimeout> | undefined;
  const wake = () => {
    element.classList.remove('settled');
    clearTimeout(timer);
    // In a frame, which sees at once what is in sight: a key before that would find no line.
    timer = setTimeout(() => requestAnimationFrame(() => element.classList.add('settled')), SETTLED_MS);
  };

  let form = '';
  const observer = new ResizeObserver(() => {
    const { width, font } = getComputedStyle(text);
    if (!text.offsetWidth || form === width + font) return;
    form = width + font; // heights hold for one width and one type
    wake();
  });
  observer.observe(text);

  // A key that moves the cursor asks for the lines around it, and they may rest when the writer has scrolled away.
  const desk = element.closest('.desk')!;
  let shownTop = 0;
  const noticeScrolling = () => {
    shownTop = desk.scrollTop;
  };
  const findLines = ({ key, ctrlKey }: KeyboardEvent) => {
    const isLetter = key.length === 1 && !ctrlKey;
    if (!isLetter && (desk.scrollTop !== shownTop || !isCursorIn(desk))) wake();
  };
  desk.addEventListener('scroll', noticeScrolling, { passive: true });
  text.addEventListener('keydown', findLines, true);

  return () => {
    observer.disconnect();
    clearTimeout(timer);
    desk.removeEventListener('scroll', noticeScrolling);
  };
}

function isCursorIn(desk: Element): boolean {
  const node = getSelection()?.focusNode;
  const block = node instanceof Element ? node : node?.parentElement;
  if (!block) return false;
  const { top, bottom } = block.getBoundingClientRect();
  const page = desk.getBoundingClientRect();
  return bottom > page.top && top < page.bottom;
}

function showFirstScreen(element: HTMLElement): void {
  if (element.querySelector('.wrap-left, .wrap-right')) return; // text beside a picture needs all that is above it
  element.classList.add('first-look');
  requestAnimationFrame(() => setTimeout(() => element.classList.remove('first-look')));
}
