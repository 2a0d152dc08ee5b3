import { aiRequests } from '../../shared/channels/ai.ts';
import { listModels } from '../ai/client/index.ts';
import { isConfigured } from '../ai/detectors.ts';
import { timeoutMs } from '../ai/timeout.ts';
import { asAiWork, type Program } from '../app/program.ts';
import { type Handlers, noneBuilt, requireAi } from '../app/requests.ts';
import { DETECTOR_IDS, PROVIDER_IDS } from '../settings/record.ts';

const LONGEST_LISTING = 30_000;

/** AI through the writer's own keys. */
export const aiHandlers = (program: Program): Handlers<keyof typeof aiRequests> => ({
  ...noneBuilt(aiRequests, 'Help from AI'),
  async 'ai:listModels'(provider, apiKey) {
    const id = PROVIDER_IDS.find((known) => known === provider);
    if (!id) throw new Error('Unknown provider');
    requireAi(program);
    const { settings } = program;
    const key = String(apiKey ?? settings.providers[id].apiKey);
    const limit = Math.min(timeoutMs(settings), LONGEST_LISTING);
    return asAiWork(program, (signal) => listModels(id, key, limit, signal));
  },
  'detector:configured': () => DETECTOR_IDS.filter((id) => isConfigured(id, program.settings.detectors[id])),
});
