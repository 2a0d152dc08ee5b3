import type { Settings } from '../../shared/settings/types.ts';

const USUAL_SECONDS = 90;

/** The time limit of one AI request, in milliseconds. Long work takes it as the least and sets a floor of its own. */
export const timeoutMs = ({ apiTimeoutSeconds }: Pick<Settings, 'apiTimeoutSeconds'>): number =>
  (Number(apiTimeoutSeconds) || USUAL_SECONDS) * 1000;
