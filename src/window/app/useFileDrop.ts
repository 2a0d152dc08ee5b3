import { type DragEvent, useState } from 'react';

/** Lets a file be dropped on an element. `onDrop` gets the first file's path, empty when it has none. */
export function useFileDrop(onDrop: (path: string) => void) {
  const [isTarget, setTarget] = useState(false);
  const handlers = {
    onDragOver(event: DragEvent) {
      if (!event.dataTransfer.types.includes('Files')) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'copy';
      setTarget(true);
    },
    onDragLeave(event: DragEvent) {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setTarget(false);
    },
    async onDrop(event: DragEvent) {
      event.preventDefault();
      setTarget(false);
      const [file] = event.dataTransfer.files;
      onDrop(file ? await bookApi.pathForFile(file) : '');
    },
  };
  return { isTarget, handlers };
}
