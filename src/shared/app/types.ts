export interface AppInfo {
  name: string;
  version: string;
  company: string;
  url: string;
  email: string;
  copyright: string;
  /** Versions of the desktop shell, its browser engine and its script runtime. */
  shell: string;
  engine: string;
  runtime: string;
}

export type ViewName = 'shelf' | 'book' | 'characters';

/** What the window shows, as the menu needs it. */
export interface MenuState {
  view: ViewName;
  dialog: boolean;
}

/** What the File menu asks the window to do. */
export type MenuCommand = 'newBook' | 'import' | 'export' | 'details' | 'shelf' | 'settings';
