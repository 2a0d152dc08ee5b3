import { useFileDrop } from '../app/useFileDrop.ts';

const PICTURE = /\.(jpe?g|png|webp|gif|bmp)$/i;

/** Lets a picture be dropped on a book. `onDrop` gets its path, or nothing when what was dropped is no picture. */
export const useCoverDrop = (onDrop: (picture?: string) => void) =>
  useFileDrop((path) => onDrop(PICTURE.test(path) ? path : undefined));
