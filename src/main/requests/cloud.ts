import { cloudRequests } from '../../shared/channels/cloud.ts';
import type { Program } from '../app/program.ts';
import { type Handlers, noneBuilt } from '../app/requests.ts';

/** Where cloud sync is not there, what opens and closes books goes on without it. */
export const cloudHandlers = (program: Program): Handlers<keyof typeof cloudRequests> => ({
  ...noneBuilt(cloudRequests, 'Cloud sync'),
  'cloud:status': () => program.cloud?.status() ?? { configured: false, available: true, enabled: false, state: 'off' },
  'cloud:cancelSignIn': () => true,
  'cloud:beforeOpen': () => ({ elsewhere: null }),
  'cloud:bookClosed': () => null,
});
