import { APP_NAME, COMPANY_EMAIL, COMPANY_URL, COMPANY_URL_LABEL, MANUAL_URL } from '../brand.ts';
import type { EventPayload } from '../channels/index.ts';
import type { MenuCommand, MenuState } from './types.ts';

/** What the main process does when the writer chooses an item. */
export type MenuAction =
  /** Asks the window to do it. */
  | { command: MenuCommand }
  /** Has the window show something. */
  | { event: 'update:checkNow' | 'app:releaseNotes' | 'app:privacy' | 'app:terms' | 'app:about' }
  | { settingsTab: EventPayload<'settings:open'> }
  /** Opens a page or a mail outside the program. */
  | { link: string }
  /** Acts on the text where the cursor is. */
  | { edit: 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll' }
  | { zoom: 'in' | 'out' | 'reset' }
  | { shell: 'exit' | 'reload' | 'devTools' | 'fullScreen' };

export interface AppMenuItem {
  id: string;
  label: string;
  /** As the writer reads it. */
  key?: string;
  /** The key works without the menu, which only shows it. */
  isOwnKey?: boolean;
  action: MenuAction;
  /** Always, when left out. */
  isEnabled?(state: MenuState): boolean;
}

export interface AppMenu {
  /** Its letter after the "&" opens it together with Alt. */
  label: string;
  items: (AppMenuItem | 'separator')[];
}

const fileItem = (
  id: string,
  label: string,
  command: MenuCommand,
  key = '',
  fits: (view: MenuState['view']) => boolean = () => true,
): AppMenuItem => ({
  id: `file-${id}`,
  label,
  ...(key && { key }),
  action: { command },
  isEnabled: ({ view, dialog }) => !dialog && fits(view),
});

const isBook = (view: MenuState['view']) => view === 'book';

const FILE = {
  newBook: fileItem('new', 'New book…', 'newBook', 'Ctrl+N'),
  import: fileItem('import', 'Import manuscript…', 'import', 'Ctrl+O'),
  export: fileItem('export', 'Export…', 'export', 'Ctrl+Shift+E', isBook),
  details: fileItem('details', 'Book details…', 'details', '', isBook),
  shelf: fileItem('shelf', 'Bookshelf', 'shelf', '', (view) => view !== 'shelf'),
  settings: fileItem('settings', 'Settings…', 'settings', 'Ctrl+,'),
};

const item = (id: string, label: string, action: MenuAction, key?: string): AppMenuItem => ({
  id,
  label,
  action,
  ...(key && { key }),
});
const ownKey = (id: string, label: string, action: MenuAction, key: string): AppMenuItem => ({
  ...item(id, label, action, key),
  isOwnKey: true,
});

const DEVELOPER_ITEMS: AppMenu['items'] = [
  item('view-reload', 'Reload', { shell: 'reload' }, 'Ctrl+R'),
  item('view-devTools', 'Toggle developer tools', { shell: 'devTools' }, 'Ctrl+Shift+I'),
  'separator',
];

/** Also the menu of a right click. */
export const EDIT_ITEMS: AppMenu['items'] = [
  ownKey('edit-undo', 'Undo', { edit: 'undo' }, 'Ctrl+Z'),
  ownKey('edit-redo', 'Redo', { edit: 'redo' }, 'Ctrl+Y'),
  'separator',
  ownKey('edit-cut', 'Cut', { edit: 'cut' }, 'Ctrl+X'),
  ownKey('edit-copy', 'Copy', { edit: 'copy' }, 'Ctrl+C'),
  ownKey('edit-paste', 'Paste', { edit: 'paste' }, 'Ctrl+V'),
  ownKey('edit-selectAll', 'Select all', { edit: 'selectAll' }, 'Ctrl+A'),
];

/** The application menu. `isUnpackaged`: it runs from its sources, so the developer's items are there. */
export const menuTemplate = (isUnpackaged: boolean): AppMenu[] => [
  {
    label: '&File',
    items: [
      FILE.newBook,
      FILE.import,
      'separator',
      FILE.export,
      FILE.details,
      'separator',
      FILE.shelf,
      FILE.settings,
      'separator',
      item('file-exit', 'Exit', { shell: 'exit' }),
    ],
  },
  {
    label: '&Edit',
    items: EDIT_ITEMS,
  },
  {
    label: '&View',
    items: [
      ...(isUnpackaged ? DEVELOPER_ITEMS : []),
      ownKey('view-zoomReset', 'Reset zoom', { zoom: 'reset' }, 'Ctrl+0'),
      ownKey('view-zoomIn', 'Zoom in', { zoom: 'in' }, 'Ctrl++'),
      ownKey('view-zoomOut', 'Zoom out', { zoom: 'out' }, 'Ctrl+-'),
      'separator',
      item('view-fullScreen', 'Toggle full screen', { shell: 'fullScreen' }, 'F11'),
    ],
  },
  {
    label: '&Help',
    items: [
      item('help-manual', 'User’s manual', { link: MANUAL_URL }, 'F1'),
      'separator',
      item('help-website', `Visit ${COMPANY_URL_LABEL}`, { link: COMPANY_URL }),
      item('help-email', `Email ${COMPANY_EMAIL}`, { link: `mailto:${COMPANY_EMAIL}` }),
      'separator',
      item('help-updates', 'Check for updates…', { event: 'update:checkNow' }),
      item('help-updateSettings', 'Update settings…', { settingsTab: 'updates' }),
      item('help-releaseNotes', 'Release notes…', { event: 'app:releaseNotes' }),
      item('help-privacy', 'Privacy policy…', { event: 'app:privacy' }),
      item('help-terms', 'License terms…', { event: 'app:terms' }),
      item('help-about', `About ${APP_NAME}`, { event: 'app:about' }),
    ],
  },
];

/** The item of this id that can be chosen in this state; undefined when it is disabled or there is none. */
export const enabledItem = (menus: AppMenu[], id: string, state: MenuState): AppMenuItem | undefined =>
  menus
    .flatMap(({ items }) => items)
    .filter((entry) => entry !== 'separator')
    .find((entry) => entry.id === id && (entry.isEnabled?.(state) ?? true));
