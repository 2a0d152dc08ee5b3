import { runningBrowser } from './browser.ts';
import { onThread } from './thread.ts';

/** The program as the taskbar of Windows shows it. */
export interface TaskbarButton {
  /** Windows and shortcuts with the same one share a button. */
  id: string;
  name: string;
}

export interface TaskbarClaim extends TaskbarButton {
  /** The process whose windows they are. */
  browser: number;
  /** What a pinned button starts, and how it looks. */
  command: string;
  icon: string;
}

const quoted = (part: string): string => (/\s/.test(part) ? `"${part}"` : part);

/**
 * Has the taskbar take the browser's windows for those of this program: "Pin to taskbar" would pin the browser. Answers how
 * many there are.
 */
export async function claimWindows(button: TaskbarButton, browser = runningBrowser()): Promise<number> {
  if (process.platform !== 'win32' || browser === undefined) return 0;
  return onThread<number>('./windowsTaskbar.ts', {
    ...button,
    browser,
    command: [process.execPath, ...process.execArgv, ...process.argv.slice(1)].map(quoted).join(' '),
    icon: `${process.execPath},-1`, // the only icon that Node has, and ours in its place
  } satisfies TaskbarClaim);
}
