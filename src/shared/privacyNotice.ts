import { APP_NAME, COMPANY } from './brand.ts';

/** A new one shows the notice to every writer again; it comes with every change of what is sent over the network. */
export const POLICY_VERSION = '2026-11-19.1';
export const POLICY_EFFECTIVE = 'November 19, 2026';

export const PRIVACY_NOTICE = `Your books, notes, settings and API keys stay on this computer, and ${COMPANY} never receives them. ${APP_NAME} asks our update server for new versions (the one in the United States for writers there, the one in Frankfurt for everyone else; you can turn the checks off in Settings → Updates), and it sends text to an AI service only when you use an AI feature with an API key of your own. Cloud sync is optional and off until you turn it on; it encrypts your books on this computer before it stores them in your own Google Drive. There are no accounts with us, and no ads, analytics or tracking.`;
