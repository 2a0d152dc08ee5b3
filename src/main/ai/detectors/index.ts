import { isConfigured } from '../../../shared/ai/detectors.ts';
import type { AiResult, Detection, DetectorId, KeyTest } from '../../../shared/ai/types.ts';
import type { DetectorSettings } from '../../../shared/settings/types.ts';
import { AiError, errorResult } from '../client/index.ts';
import { copyleaks } from './copyleaks.ts';
import { gptzero } from './gptzero.ts';
import { originality } from './originality.ts';
import { pangram } from './pangram.ts';
import type { CheckLimits, DetectorService, Verdict } from './service.ts';
import { DETECTORS } from './table.ts';

const SERVICES: Record<DetectorId, DetectorService> = { pangram, originality, gptzero, copyleaks };

const isDetector = (id: string): id is DetectorId => Object.hasOwn(DETECTORS, id);

const USUAL_LIMIT = 180_000;
const TEST_LIMIT = 20_000;

/** Has a text judged by a detector. Passages are given by their offsets in that text. It never throws. */
export async function runDetector(
  id: string,
  settings: DetectorSettings | undefined,
  text: string,
  { timeoutMs = USUAL_LIMIT, ...options }: Partial<CheckLimits> = {},
): Promise<AiResult<Detection>> {
  try {
    if (!isDetector(id)) throw new AiError('bad_request', 'Choose an AI detector in Settings.');
    const { name } = DETECTORS[id];
    if (!settings || !isConfigured(id, settings))
      throw new AiError('auth', `${name} is not set up. Add its API key in Settings → AI detectors.`);
    if (!text.trim()) throw new AiError('bad_request', 'There is no text to check.');
    const verdict = await SERVICES[id].check(settings, text, { timeoutMs, ...options });
    if (isEmpty(verdict)) throw new AiError('empty', `${name} returned an empty response.`);
    return { ok: true, detector: id, ...verdict };
  } catch (error) {
    return errorResult(error, nameOfDetector(id));
  }
}

/** A reply that judges nothing must not pass for a clean text. */
const isEmpty = ({ summary, windows }: Verdict) =>
  summary.aiPercent === null && summary.humanPercent === null && !windows.length;

/** Tries a detector's settings out, saved or not. It never throws. */
export async function testDetector(
  id: string,
  settings: DetectorSettings | undefined,
  signal?: AbortSignal,
): Promise<AiResult<KeyTest>> {
  try {
    if (!isDetector(id)) throw new AiError('bad_request', 'Unknown detector.');
    if (!settings || !isConfigured(id, settings))
      throw new AiError(
        'auth',
        id === 'copyleaks' ? 'Enter both the Copyleaks account email and API key.' : 'Enter an API key first.',
      );
    return { ok: true, ...(await SERVICES[id].test(settings, { timeoutMs: TEST_LIMIT, signal })) };
  } catch (error) {
    return errorResult(error, nameOfDetector(id));
  }
}

const nameOfDetector = (id: string) => (isDetector(id) ? DETECTORS[id].name : '');
