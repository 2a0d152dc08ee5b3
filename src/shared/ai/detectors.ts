import type { DetectorSettings } from '../settings/types.ts';
import type { DetectorId } from './types.ts';

/** Whether a detector has all that it asks for. */
export const isConfigured = (id: DetectorId, settings: DetectorSettings | undefined): boolean =>
  Boolean(settings?.apiKey && (id !== 'copyleaks' || settings.email));
