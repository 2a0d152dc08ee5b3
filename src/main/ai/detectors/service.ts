import type { DetectorSummary, DetectorWindow, KeyTest } from '../../../shared/ai/types.ts';
import type { DetectorSettings } from '../../../shared/settings/types.ts';
import type { HttpReply } from '../client/http.ts';
import { AiError, classifyHttp } from '../client/index.ts';
import { excerptOf } from '../client/keys.ts';
import type { Limits } from '../client/limit.ts';
import { finiteOrNull } from './passages.ts';

export interface Verdict {
  summary: DetectorSummary;
  windows: DetectorWindow[];
}

export interface CheckLimits extends Limits {
  /** What a service says of its progress. */
  onStage?(stage: string): void;
}

/** One detector: how a text is checked, and how its settings are tried out. Both fail with an `AiError`. */
export interface DetectorService {
  check(settings: DetectorSettings, text: string, limits: CheckLimits): Promise<Verdict>;
  test(settings: DetectorSettings, limits: Limits): Promise<KeyTest>;
}

/** A fraction as a percentage with one decimal. */
export const percent = (fraction: unknown): number | null => {
  const number = finiteOrNull(fraction);
  return number === null ? null : Math.round(number * 1000) / 10;
};

/** What a service says in a refusal: the first of these that it gave, else its reply as it is. */
export function saidIn(candidates: unknown[], { text }: HttpReply): string {
  const said = candidates.find(Boolean) ?? text;
  return excerptOf(typeof said === 'string' ? said : JSON.stringify(said));
}

const ABOUT_CREDIT = /credit|balance|quota|insufficient|payment|plan/i;

/** What the refusal of a detector means. */
export function failure(name: string, reply: HttpReply): AiError {
  const { status } = reply;
  const { message, error, detail, Message } = Object(reply.json);
  const said = saidIn([message, Object(error).message, error, detail, Message], reply);
  if (status === 402 || ([400, 403, 429].includes(status) && ABOUT_CREDIT.test(said)))
    return new AiError(
      'quota',
      `${name} says the account is out of credits or its plan does not allow this.${said && ` (${said})`}`,
      status,
    );
  if (status === 401)
    return new AiError('auth', `${name} rejected the API key. Check it in Settings → AI detectors.`, status);
  if (status === 400 || status === 422)
    return new AiError(
      'bad_request',
      `${name} could not analyze this text${said ? `: ${said}` : '.'} Short passages are often rejected — try a longer selection.`,
      status,
    );
  return classifyHttp(name, status, said);
}
