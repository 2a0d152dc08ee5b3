import { aiRequests } from '../../shared/channels/ai.ts';
import { isConfigured } from '../ai/detectors.ts';
import type { Program } from '../app/program.ts';
import { type Handlers, noneBuilt } from '../app/requests.ts';
import { DETECTOR_IDS } from '../settings/record.ts';

/** AI through the writer's own keys. */
export const aiHandlers = (program: Program): Handlers<keyof typeof aiRequests> => ({
  ...noneBuilt(aiRequests, 'Help from AI'),
  'detector:configured': () => DETECTOR_IDS.filter((id) => isConfigured(id, program.settings.detectors[id])),
});
