import { findBrowser } from '../src/shell/browser.ts';

/** Ends with a sentence that says what to install when nothing here can show a window. */
export function requireBrowser(): void {
  try {
    findBrowser();
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}
