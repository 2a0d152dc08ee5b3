import { aiRequests, cloudRequests } from '../../shared/channels/services.ts';
import { isConfigured } from '../ai/detectors.ts';
import type { Program } from '../app/program.ts';
import { type Handlers, noneBuilt } from '../app/requests.ts';
import { DETECTOR_IDS } from '../settings/record.ts';

/** AI through the writer's own keys. */
export const aiHandlers = (program: Program): Handlers<keyof typeof aiRequests> => ({
  ...noneBuilt(aiRequests, 'Help from AI'),
  'detector:configured': () => DETECTOR_IDS.filter((id) => isConfigured(id, program.settings.detectors[id])),
});

/** Where cloud sync is not there, what opens and closes books goes on without it. */
export const cloudHandlers = (program: Program): Handlers<keyof typeof cloudRequests> => ({
  ...noneBuilt(cloudRequests, 'Cloud sync'),
  'cloud:status': () => program.cloud?.status() ?? { configured: false, available: true, enabled: false, state: 'off' },
  'cloud:cancelSignIn': () => true,
  'cloud:beforeOpen': () => ({ elsewhere: null }),
  'cloud:bookClosed': () => null,
});
