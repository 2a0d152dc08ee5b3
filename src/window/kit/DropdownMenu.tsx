import { type MouseEvent, type ReactNode, useRef, useState } from 'react';
import { Icon } from './Icon.tsx';
import { Menu, type MenuItems } from './Menu.tsx';

interface DropdownMenuProps {
  items: MenuItems | (() => MenuItems);
  /** What the button shows; three dots when absent. */
  children?: ReactNode;
  className?: string;
  title?: string;
  /** The name of the menu, where the title tells those who don't see its place too little. */
  label?: string;
  align?: 'left' | 'right';
  onOpenChange?: (open: boolean) => void;
}

/** A button that opens a menu. */
export function DropdownMenu({
  items,
  children = <Icon name="dots" />,
  className = 'icon-btn',
  title,
  label,
  align = 'right',
  onOpenChange,
}: DropdownMenuProps) {
  const button = useRef<HTMLButtonElement>(null);
  const [opened, setOpened] = useState<{ anchor: DOMRect; byKeyboard: boolean }>();
  const pressedOpen = useRef(false); // the press closes the menu, and the click that follows must not open it again

  const close = () => {
    setOpened(undefined);
    onOpenChange?.(false);
  };
  const toggle = (event: MouseEvent<HTMLButtonElement>) => {
    event.stopPropagation();
    const byKeyboard = event.detail === 0;
    if (opened) return close();
    if (!byKeyboard && pressedOpen.current) return;
    setOpened({ anchor: event.currentTarget.getBoundingClientRect(), byKeyboard });
    onOpenChange?.(true);
  };

  return (
    <>
      <button
        ref={button}
        type="button"
        className={`${className} ${opened ? 'active' : ''}`}
        title={title}
        aria-haspopup="menu"
        aria-expanded={!!opened}
        onPointerDown={() => {
          pressedOpen.current = !!opened;
        }}
        onClick={toggle}
      >
        {children}
      </button>
      {opened && (
        <Menu
          items={items}
          anchor={opened.anchor}
          align={align}
          label={label ?? title}
          focusFirst={opened.byKeyboard}
          returnFocus={button.current}
          onClose={close}
        />
      )}
    </>
  );
}
