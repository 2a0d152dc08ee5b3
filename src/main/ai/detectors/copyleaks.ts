import { randomBytes } from 'node:crypto';
import type { DetectorSettings } from '../../../shared/settings/types.ts';
import { usableKey } from '../client/fetchJson.ts';
import { exchange } from '../client/http.ts';
import { AiError, hostOf, type Json } from '../client/index.ts';
import type { Limits } from '../client/limit.ts';
import { aiWindow, mergeAdjacent } from './passages.ts';
import { type DetectorService, failure, percent } from './service.ts';

const NAME = 'Copyleaks';
const LOGIN_LIMIT = 30_000;
const USUAL_LIFE = 47 * 60 * 60 * 1000;
/** A token that is about to expire would do so on its way. */
const LEAST_LIFE = 60_000;
/** The class of text that an AI wrote. */
const AI = 2;

/** Signing in is limited, so a token serves until it expires. Kept in memory only. */
const tokens = new Map<string, { token: string; expires: number }>();

async function copyleaksToken(
  { email = '', apiKey }: DetectorSettings,
  { timeoutMs, signal }: Limits,
): Promise<string> {
  const key = usableKey(NAME, apiKey);
  const account = `${email.trim()}\0${key}`;
  const known = tokens.get(account);
  if (known && known.expires - Date.now() > LEAST_LIFE) return known.token;
  const reply = await exchange(NAME, `${hostOf('copyleaks-login')}/v3/account/login/api`, {
    method: 'POST',
    body: { email: email.trim(), key },
    timeoutMs: Math.min(LOGIN_LIMIT, timeoutMs),
    signal,
  });
  if (reply.status === 400 || reply.status === 401)
    throw new AiError('auth', 'Copyleaks rejected the email address or API key.', reply.status);
  if (!reply.isOk) throw failure(NAME, reply);
  const { access_token: token, '.expires': expires } = Object(reply.json);
  if (!token) throw new AiError('auth', 'Copyleaks did not return an access token.');
  tokens.set(account, { token: String(token), expires: Date.parse(expires) || Date.now() + USUAL_LIFE });
  return String(token);
}

export const copyleaks: DetectorService = {
  async check(settings, text, limits) {
    const { timeoutMs, signal } = limits;
    const token = await copyleaksToken(settings, limits);
    const scan = `tm-${Date.now().toString(36)}-${randomBytes(3).toString('hex')}`;
    const sandbox = Boolean(settings.sandbox);
    const reply = await exchange(NAME, `${hostOf('copyleaks')}/v2/writer-detector/${scan}/check`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, accept: 'application/json' },
      body: { text, sandbox },
      timeoutMs,
      signal,
    });
    if (reply.status === 401) tokens.clear();
    if (!reply.isOk) throw failure(NAME, reply);
    const { results, summary } = Object(reply.json);
    const flagged = (Array.isArray(results) ? results : []).filter((result) => result?.classification === AI);
    return {
      summary: {
        aiPercent: percent(summary?.ai),
        assistedPercent: null,
        humanPercent: percent(summary?.human),
        metric: 'share',
        headline: sandbox ? 'Sandbox mode — mock results' : '',
      },
      windows: mergeAdjacent(
        text,
        flagged.flatMap((result) => windowsOf(text, result)),
      ),
    };
  },

  async test(settings, limits) {
    await copyleaksToken(settings, limits);
    return { info: 'Signed in to Copyleaks' };
  },
};

const windowsOf = (text: string, { matches, probability }: Json) =>
  (Array.isArray(matches) ? matches : []).flatMap((match: Json) => {
    const { starts, lengths } = Object(match?.text?.chars);
    return (Array.isArray(starts) ? starts : []).flatMap((start: unknown, i: number) => {
      const length = lengths?.[i] ?? 0;
      const from = Number(start);
      const isPlace = Number.isInteger(start) && Number.isInteger(length) && from >= 0 && length > 0;
      if (!isPlace || from >= text.length) return [];
      return aiWindow({ start: from, end: Math.min(text.length, from + length) }, probability);
    });
  });
