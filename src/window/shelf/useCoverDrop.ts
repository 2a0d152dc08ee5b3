import { type DragEvent, useState } from 'react';

const PICTURE = /\.(jpe?g|png|webp|gif|bmp)$/i;

/** Lets a picture be dropped on a book. `onDrop` gets its path, or nothing when what was dropped is no picture. */
export function useCoverDrop(onDrop: (picture?: string) => void) {
  const [isTarget, setTarget] = useState(false);
  const handlers = {
    onDragOver(event: DragEvent) {
      if (!event.dataTransfer.types.includes('Files')) return;
      event.preventDefault();
      setTarget(true);
    },
    onDragLeave(event: DragEvent) {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setTarget(false);
    },
    async onDrop(event: DragEvent) {
      event.preventDefault();
      setTarget(false);
      const [file] = event.dataTransfer.files;
      const path = file ? await bookApi.pathForFile(file) : '';
      onDrop(PICTURE.test(path) ? path : undefined);
    },
  };
  return { isTarget, handlers };
}
