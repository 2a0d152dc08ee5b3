import { useSyncExternalStore } from 'react';
import { enabledItem, menuTemplate } from '../../shared/app/menu.ts';
import type { ViewName } from '../../shared/app/types.ts';
import { MenuBar } from '../kit/MenuBar.tsx';
import { isModalOpen, onModalChange } from '../kit/modals.ts';
import { EditMenu } from './EditMenu.tsx';
import { mayLeave } from './leaving.ts';

/** The page of an installed program is built with `--mode package`. */
const MENUS = menuTemplate(import.meta.env.MODE !== 'package');

/** The main process carries out what the writer chooses: the desktop's bridge listens for this event. */
const carryOut = (id: string) => window.dispatchEvent(new CustomEvent('shell:menu', { detail: id }));

/** A reload takes everything away that is not saved. */
function choose(id: string): void {
  if (id === 'view-reload') void mayLeave('reload').then((mayGo) => mayGo && carryOut(id));
  else carryOut(id);
}

/** The application menu over the view that the window shows, and the menu of a right click. */
export function AppMenu({ view }: { view: ViewName }) {
  const dialog = useSyncExternalStore(onModalChange, isModalOpen);
  return (
    <>
      <MenuBar menus={MENUS} isEnabled={(id) => !!enabledItem(MENUS, id, { view, dialog })} onChoose={choose} />
      <EditMenu onChoose={choose} />
    </>
  );
}
