import type { appRequests } from '../../shared/channels/app.ts';
import { POLICY_VERSION } from '../../shared/privacyNotice.ts';
import { isOnKnownServer } from '../../shell/index.ts';
import { appInfo } from '../app/info.ts';
import { openLink, type Program } from '../app/program.ts';
import { releaseNotes } from '../app/releaseNotes.ts';
import type { Handlers } from '../app/requests.ts';
import { settleVersion } from '../app/whatsNew.ts';

/** The program itself, and what it hands to the system. */
export const appHandlers = (program: Program): Handlers<keyof typeof appRequests> => ({
  'app:info': () => appInfo(program),
  'app:releaseNotes': () => releaseNotes(program.updater.active ? program.updater.home().url : ''),
  'app:whatsNew': () => program.whatsNew,
  async 'app:whatsNew:ack'() {
    await settleVersion(program);
    return true;
  },
  async 'app:privacy:ack'() {
    program.settings.privacyNotice = POLICY_VERSION;
    await program.stores.saveSettings(program.settings);
    return true;
  },
  'app:menuState'({ view, dialog }) {
    program.menu = { view: view === 'book' || view === 'characters' ? view : 'shelf', dialog: Boolean(dialog) };
    return program.menu;
  },
  'app:reload'() {
    setTimeout(() => void program.window?.reload().catch(() => {}), 30);
    return true;
  },
  async 'app:holdClose'() {
    program.closing?.hold();
    await program.window?.focus();
  },
  async 'shell:showItem'(file) {
    if (!isOnKnownServer(file, program.settings.libraryPath)) throw new Error('That file lies on another computer.');
    await program.desktop.showInFolder(file);
    return true;
  },
  async 'shell:openExternal'(address) {
    await openLink(program.desktop, address);
    return true;
  },
});
