import { setTimeout as sleep } from 'node:timers/promises';
import type { AiErrorKind } from '../../../shared/ai/types.ts';
import { usableKey } from '../client/fetchJson.ts';
import { exchange, type HttpReply } from '../client/http.ts';
import { AiError, classifyHttp, hostOf, type Json } from '../client/index.ts';
import type { Limits } from '../client/limit.ts';
import { locateWindows } from './passages.ts';
import { type DetectorService, percent, saidIn } from './service.ts';

const NAME = 'Pangram';
const SUBMIT_LIMIT = 60_000;
const POLL_LIMIT = 30_000;
const POLL_PAUSE = 1500;
/** So many times in a row a running task may not be heard of: it is paid for, and a new one would be, too. */
const MOST_SILENCES = 5;
const PASSING: AiErrorKind[] = ['network', 'overloaded', 'rate_limit', 'timeout'];
/** Names no task, so that asking for it shows whether a key is taken, and costs nothing. */
const NO_TASK = '00000000-0000-4000-8000-000000000000';

const call = (apiKey: string, path: string, limits: Limits, body?: object) =>
  exchange(NAME, `${hostOf('pangram')}/task${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'x-api-key': usableKey(NAME, apiKey) },
    body,
    ...limits,
  });

async function answerOf(reply: Promise<HttpReply>): Promise<Json> {
  const { isOk, json } = await reply;
  if (!isOk) throw pangramError(await reply);
  return json;
}

export const pangram: DetectorService = {
  /** A check is a task that runs there for a while. */
  async check({ apiKey, model }, text, { timeoutMs, signal, onStage }) {
    const started = performance.now();
    const within = (limit: number): Limits => {
      const left = timeoutMs - (performance.now() - started);
      if (left > 0) return { timeoutMs: Math.min(limit, left), signal };
      throw new AiError('timeout', 'Pangram is taking too long to finish this check. Try again later.');
    };
    const body = { text, model: model || 'default' };
    let result = await answerOf(call(apiKey, '', within(SUBMIT_LIMIT), body));
    const task = result?.task_id;
    let silences = 0;
    while (task && !result?.windows) {
      await sleep(POLL_PAUSE, undefined, { signal }).catch(() => {}); // given up: the next request says so
      const limits = within(POLL_LIMIT);
      try {
        result = await answerOf(call(apiKey, `/${encodeURIComponent(task)}`, limits));
        silences = 0;
      } catch (error) {
        if (!(error instanceof AiError) || !PASSING.includes(error.kind) || ++silences === MOST_SILENCES) throw error;
      }
      const stage = result?.stage;
      if (stage) onStage?.(String(stage));
      if (stage === 'STAGE_FAILED') throw failedTask(result);
      if (stage === 'STAGE_SUCCESS') break;
    }
    const { windows, headline, prediction_short: short, prediction } = Object(result);
    return {
      summary: {
        aiPercent: percent(result?.fraction_ai),
        assistedPercent: percent(result?.fraction_ai_assisted),
        humanPercent: percent(result?.fraction_human),
        metric: 'share',
        headline: String(headline || short || prediction || ''),
      },
      windows: locateWindows(text, Array.isArray(windows) ? windows : []),
    };
  },

  async test({ apiKey }, limits) {
    const reply = await call(apiKey, `/${NO_TASK}`, limits);
    if (reply.status === 401) throw new AiError('auth', 'Pangram rejected the API key.', 401);
    if (reply.status === 402) return { warning: 'The key is valid, but the account has no credits left.' };
    if (reply.isOk || [400, 403, 404, 422].includes(reply.status)) return {};
    throw pangramError(reply);
  },
};

function failedTask({ error, headline }: Json): AiError {
  const reason = error || headline;
  return new AiError('unknown', `Pangram could not complete the check${reason ? `: ${reason}` : '.'}`);
}

function pangramError(reply: HttpReply): AiError {
  const { status } = reply;
  const { detail, message, error } = Object(reply.json);
  const said = saidIn([detail, message, error], reply);
  if (status === 402)
    return new AiError(
      'quota',
      `Pangram says this account has insufficient credits. Add credits to your Pangram account, then try again.${said && ` (${said})`}`,
      status,
    );
  if (status === 401)
    return new AiError('auth', 'Pangram rejected the API key. Check it in Settings → AI detectors.', status);
  if (status === 422)
    return new AiError(
      'bad_request',
      `Pangram could not analyze this text${said && `: ${said}`}. Very short passages may be rejected — select more text.`,
      status,
    );
  return classifyHttp(NAME, status, said);
}
