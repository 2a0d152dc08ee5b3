import { useEffect, useState } from 'react';
import { EDIT_ITEMS } from '../../shared/app/menu.ts';
import { Menu, type MenuItems } from '../kit/Menu.tsx';
import type { Box } from '../kit/menuPlace.ts';

const FIELDS =
  'textarea:enabled:read-write, input:enabled:read-write, [contenteditable]:not([contenteditable="false"])';

interface Opened {
  anchor: Box;
  items: typeof EDIT_ITEMS;
  returnFocus: HTMLElement | null;
}

/** The menu of a right click: all editing commands where text can be typed, Copy where some is selected, else none. */
export function EditMenu({ onChoose }: { onChoose: (id: string) => void }) {
  const [opened, setOpened] = useState<Opened>();
  useEffect(() => {
    const open = (event: MouseEvent) => {
      if (event.defaultPrevented || !(event.target instanceof Element)) return; // a part of the page has its own
      const isField = event.target.closest(FIELDS);
      const items = isField ? EDIT_ITEMS : EDIT_ITEMS.filter((item) => item !== 'separator' && item.id === 'edit-copy');
      const { clientX: x, clientY: y } = event;
      if (isField || String(getSelection()))
        setOpened({
          anchor: { left: x, right: x, top: y, bottom: y },
          items,
          returnFocus: document.activeElement as HTMLElement | null,
        });
    };
    addEventListener('contextmenu', open);
    return () => removeEventListener('contextmenu', open);
  }, []);
  if (!opened) return null;
  const items: MenuItems = opened.items.map((item) =>
    item === 'separator'
      ? { separator: true }
      : { label: item.label, hint: item.key, onClick: () => onChoose(item.id) },
  );
  return <Menu {...opened} items={items} align="left" label="Edit" onClose={() => setOpened(undefined)} />;
}
