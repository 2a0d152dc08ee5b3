import type { Settings } from '../../shared/settings/types.ts';

const USUAL_SECONDS = 90;

/** The time limit of one AI request, in milliseconds. Long work has at least so much. */
export const timeoutMs = ({ apiTimeoutSeconds }: Pick<Settings, 'apiTimeoutSeconds'>, least = 0): number =>
  Math.max(least, (Number(apiTimeoutSeconds) || USUAL_SECONDS) * 1000);
