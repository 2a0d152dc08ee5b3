import type { DetectorId, DetectorInfo } from '../../../shared/ai/types.ts';

/** The services that tell AI-written text, in the order of every list. */
export const DETECTORS: Record<DetectorId, DetectorInfo> = {
  pangram: { name: 'Pangram', fields: ['apiKey', 'model'], console: 'https://www.pangram.com/dashboard' },
  originality: {
    name: 'Originality AI',
    fields: ['apiKey', 'model'],
    console: 'https://app.originality.ai/api-access',
  },
  gptzero: { name: 'GPTZero', fields: ['apiKey'], console: 'https://app.gptzero.me/api' },
  copyleaks: {
    name: 'Copyleaks',
    fields: ['email', 'apiKey', 'sandbox'],
    console: 'https://api.copyleaks.com/dashboard',
  },
};
