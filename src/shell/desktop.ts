import { cancelDialogs, type DialogRequest, showDialog } from './dialogs.ts';
import { findProtection, type Protection } from './secrets.ts';
import { moveToTrash, openFolder, openWithSystem, showInFolder } from './system.ts';

/** What the program asks of the system around its windows. Whatever the system refuses fails with a reason. */
export interface Desktop {
  /** The system's own file dialog; an empty list means that the writer cancelled it. */
  showDialog(request: DialogRequest): Promise<string[]>;
  /** Closes dialogs that nobody has answered when the program ends. */
  cancelDialogs(): void;
  /** Opens a folder with the program that the system has for it. */
  openFolder(path: string): Promise<void>;
  /** Opens an address in the writer's browser or mail program. */
  openLink(url: string): Promise<void>;
  /** Shows a file in its folder. */
  showInFolder(path: string): Promise<void>;
  /**
   * Moves a file or a folder to the recycle bin. Where its drive has none, the system `mayAsk` whether to delete it for
   * good; else that is a refusal. When the answer is no, it fails with the code "ECANCELED".
   */
  moveToTrash(path: string, mayAsk?: boolean): Promise<void>;
  /** The protection of secrets for this user account; undefined where the system has none, which is a normal state. */
  findProtection(service: string): Promise<Protection | undefined>;
}

/** The real thing. */
export const systemDesktop: Desktop = {
  showDialog,
  cancelDialogs,
  openFolder,
  openLink: openWithSystem,
  showInFolder,
  moveToTrash,
  findProtection,
};
