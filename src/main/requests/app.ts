import type { appRequests } from '../../shared/channels/app.ts';
import { appInfo } from '../app/info.ts';
import { openLink, type Program } from '../app/program.ts';
import { type Handlers, notBuilt } from '../app/requests.ts';
import { settleVersion } from '../app/whatsNew.ts';

/** The program itself, and what it hands to the system. */
export const appHandlers = (program: Program): Handlers<keyof typeof appRequests> => ({
  'app:info': () => appInfo(program),
  'app:releaseNotes': notBuilt('The list of release notes'),
  'app:whatsNew': () => program.whatsNew,
  async 'app:whatsNew:ack'() {
    await settleVersion(program);
    return true;
  },
  'app:privacy:ack': notBuilt('The privacy policy'),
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
    await program.desktop.showInFolder(file);
    return true;
  },
  async 'shell:openExternal'(address) {
    await openLink(program.desktop, address);
    return true;
  },
});
