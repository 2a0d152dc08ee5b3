import { setTimeout as sleep } from 'node:timers/promises';
import { boundsVisible, type Shell, type ShellWindow } from '../../shell/index.ts';
import { runFolder } from '../settings/paths.ts';
import { type SplashHandle, showSplash } from '../splash/index.ts';
import type { ProgramBase } from './services.ts';
import { createWindow, placeOf } from './window.ts';

/** The main window opens without the services when they take longer, as on a drive that does not answer. */
const READY_LIMIT = 3000;

/** What the start-up screen waits for. */
interface Work {
  services: Promise<unknown>;
  /** The check for updates. */
  check: Promise<void>;
}

interface Opening {
  /** The main window, once it is there. */
  window: Promise<ShellWindow>;
  splash?: SplashHandle;
}

/** Opens the main window, behind the start-up screen if the writer wants one. An automated run has one if it asks for it. */
export function openWindows({ version, settings }: ProgramBase, shell: Shell, work: Work): Opening {
  const open = () => createWindow(settings, shell);
  const hasSplash = runFolder() ? process.env.MARROWLEAF_SPLASH === '1' : settings.showSplash;
  if (!hasSplash) return { window: open() };
  const near = placeOf(settings.window);
  const splash = showSplash(shell, { version, near: boundsVisible(near, shell.workAreas) ? near : undefined });
  return { splash, window: openAfter(splash, work, open) };
}

/** Opens the main window when the start-up screen gives way to it. */
function openAfter(
  splash: SplashHandle,
  { services, check }: Work,
  open: () => Promise<ShellWindow>,
): Promise<ShellWindow> {
  const { promise, resolve, reject } = Promise.withResolvers<ShellWindow>();
  const late = sleep(READY_LIMIT, undefined, { ref: false });
  const ready = Promise.all([splash.window, Promise.race([services, late])]);
  ready.catch(reject); // then nothing opens any more
  const reveal = () => {
    const window = ready.then(open);
    resolve(window);
    return window;
  };
  void splash.finish({ ready, extra: check, reveal });
  return promise;
}
