import type { Figure } from '../../../shared/book/types.ts';
import { clamp } from '../../../shared/book/values.ts';

interface Resize {
  side: 'left' | 'right';
  figure: Pick<Figure, 'width' | 'wrap'>;
  element: HTMLElement;
  onChange: (changes: Pick<Figure, 'width'>) => void;
}

/** In pixels, when the page has no width yet. */
const TEXT_WIDTH = 600;

/** Follows the mouse from the press on a picture's corner; the text itself changes only once, at the release. */
export function startResize(press: MouseEvent, { side, figure, element, onChange }: Resize): void {
  press.preventDefault();
  press.stopPropagation();
  const textWidth = (element.offsetWidth * 100) / figure.width || TEXT_WIDTH;
  // A centred picture grows on both sides.
  const pull = (side === 'left' ? -1 : 1) * (figure.wrap === 'none' ? 2 : 1);
  let width: number | undefined;
  const move = ({ clientX }: MouseEvent) => {
    const grown = figure.width + (((clientX - press.clientX) * pull) / textWidth) * 100;
    width = Math.round(clamp(grown, 10, 100));
    element.style.width = `${width}%`;
  };
  const release = () => {
    window.removeEventListener('mousemove', move);
    window.removeEventListener('mouseup', release);
    if (width !== undefined) onChange({ width });
  };
  window.addEventListener('mousemove', move);
  window.addEventListener('mouseup', release);
}
