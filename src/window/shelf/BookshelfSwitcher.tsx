import { type ReactNode, useCallback, useEffect, useState } from 'react';
import type { ShelfInfo } from '../../shared/settings/types.ts';
import { countOf } from '../app/format.ts';
import { ipcInvoke } from '../app/request.ts';
import { DropdownMenu } from '../kit/DropdownMenu.tsx';
import type { MenuItems } from '../kit/Menu.tsx';
import type { SwitchOptions } from './bookshelfSwitch.ts';
import { useBookshelfSwitch } from './useBookshelfSwitch.ts';

interface BookshelfSwitcherProps extends SwitchOptions {
  className?: string;
  children?: ReactNode;
  title?: string;
}

/** A menu of the bookshelves opened before, and of any other folder. */
export function BookshelfSwitcher({
  className = 'link',
  children = 'Change…',
  title = 'Open another bookshelf',
  onBefore,
  note,
}: BookshelfSwitcherProps) {
  const { switchTo, choose } = useBookshelfSwitch({ onBefore, note });
  const [recent, setRecent] = useState<ShelfInfo[]>([]);
  const load = useCallback(
    () =>
      void ipcInvoke('bookshelf:recent').then(
        (shelves) => setRecent(shelves ?? []),
        () => setRecent([]),
      ),
    [],
  );
  useEffect(load, [load]);

  const items: MenuItems = [
    recent.length > 0 && { header: 'Bookshelves opened before' },
    ...recent.map(({ path, books = 0 }) => ({
      label: path,
      title: path,
      icon: 'folder' as const,
      truncate: 'start' as const,
      hint: countOf(books, 'book'),
      onClick: () => void switchTo(path),
    })),
    recent.length > 0 && { separator: true },
    { label: 'Choose a folder…', icon: 'folder', onClick: () => void choose() },
  ];
  return (
    <DropdownMenu
      align="left"
      className={className}
      title={title}
      items={items}
      onOpenChange={(open) => open && load()}
    >
      {children}
    </DropdownMenu>
  );
}
