import { enabledItem, type MenuAction, menuTemplate } from '../../shared/app/menu.ts';
import type { ShellWindow } from '../../shell/index.ts';
import { logFailure } from '../log.ts';
import { openLink, type Program, send } from './program.ts';

/** Carries out an item that the writer chose in the page's menu bar; one that is disabled by now does nothing. */
export async function carryOut(program: Program, window: ShellWindow, id: string): Promise<void> {
  const action = enabledItem(menuTemplate(true), id, program.menu)?.action;
  try {
    if (action) await act(program, window, action);
  } catch (error) {
    logFailure(`menu ${id}`, error);
  }
}

async function act(program: Program, window: ShellWindow, action: MenuAction): Promise<void> {
  if ('command' in action) send(program, 'menu:command', action.command);
  else if ('event' in action) send(program, action.event);
  else if ('settingsTab' in action) send(program, 'settings:open', action.settingsTab);
  else if ('link' in action) await openLink(program.desktop, action.link);
  else if ('edit' in action) await window.edit(action.edit);
  else if ('zoom' in action) await window.zoom(action.zoom);
  else
    await {
      exit: () => window.askToClose(),
      reload: () => window.reload(),
      devTools: () => window.toggleDevTools(),
      fullScreen: () => window.toggleFullScreen(),
    }[action.shell]();
}
