import { EVENTS, INVOKE } from '../../shared/channels/index.ts';
import type { Settings, WindowPlace } from '../../shared/settings/types.ts';
import { themeFor } from '../../shared/themes/index.ts';
import type { Place, Shell, ShellWindow } from '../../shell/index.ts';
import { ORIGIN } from './schemes.ts';

const LEAST = { width: 960, height: 600 };

/** The place of the main window as the shell has it, from the settings. */
export const placeOf = ({ width, height, x, y, maximized }: WindowPlace): Place => ({
  width: Math.max(width, LEAST.width),
  height: Math.max(height, LEAST.height),
  left: x ?? undefined,
  top: y ?? undefined,
  maximized,
});

/** And back, for the settings. */
export const settingOf = ({ width, height, left, top, maximized = false }: Place): WindowPlace => ({
  width,
  height,
  x: left ?? null,
  y: top ?? null,
  maximized,
});

/** Makes the main window, where the whole program is shown. Complete when its page stands. */
export const createWindow = (settings: Settings, shell: Shell): Promise<ShellWindow> =>
  shell.open({
    url: `${ORIGIN}/index.html`,
    ...placeOf(settings.window),
    background: themeFor(settings.colorScheme, settings.customColors).bg,
    holdClose: true,
    allowDownloads: true,
    allow: { requests: INVOKE, events: EVENTS },
  });
