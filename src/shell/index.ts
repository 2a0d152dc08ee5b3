/** The desktop as the rest of the program sees it. How a window is made is known in this folder only. */
export type { Desktop } from './desktop.ts';
export { systemDesktop } from './desktop.ts';
export type { DialogRequest, FileType } from './dialogs.ts';
export { endProcess } from './endProcess.ts';
export { handOut, isOnKnownServer, wasHandedOut } from './handedOut.ts';
export { takeInstanceLock } from './instance.ts';
export { showFailure } from './message.ts';
export { boundsVisible, type Place } from './placement.ts';
export { scriptedDesktop } from './scriptedDesktop.ts';
export type { Protection } from './secrets.ts';
export type { Serve } from './server.ts';
export { Shell } from './shell.ts';
export { signerOf, userCountry, versionOf } from './system.ts';
export { ShellWindow } from './window.ts';
