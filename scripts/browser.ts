import { findBrowsers } from '../src/shell/installedBrowsers.ts';

/** Ends with a sentence that says what to install when nothing here can show a window. */
export function requireBrowser(): void {
  try {
    findBrowsers();
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}
