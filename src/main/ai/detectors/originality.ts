import { usableKey } from '../client/fetchJson.ts';
import { exchange } from '../client/http.ts';
import { hostOf, type Json } from '../client/index.ts';
import { aiWindow, locateSegments, mergeAdjacent } from './passages.ts';
import { type DetectorService, failure, percent } from './service.ts';

const NAME = 'Originality AI';
const LIKELY = 0.5;

const headersFor = (apiKey: string) => ({
  'X-OAI-API-KEY': usableKey(NAME, apiKey),
  accept: 'application/json',
});

export const originality: DetectorService = {
  async check({ apiKey, model }, text, { timeoutMs, signal }) {
    const reply = await exchange(NAME, `${hostOf('originality')}/api/v1/scan/ai`, {
      method: 'POST',
      headers: headersFor(apiKey),
      body: { content: text, title: 'Chapter check', storeScan: 'false', ...(model && { aiModelVersion: model }) },
      timeoutMs,
      signal,
    });
    if (!reply.isOk) throw failure(NAME, reply);
    const { success, blocks, score, credits_used: credits } = Object(reply.json);
    if (success === false) throw failure(NAME, { ...reply, status: 400 });
    const flagged = (Array.isArray(blocks) ? blocks : []).filter((block: Json) => block?.result?.fake >= LIKELY);
    const places = locateSegments(
      text,
      flagged.map((block: Json) => String(block.text ?? '')),
    );
    const windows = places.flatMap((place, i) => (place ? aiWindow(place, flagged[i].result.fake) : []));
    return {
      summary: {
        aiPercent: percent(score?.ai),
        assistedPercent: null,
        humanPercent: percent(score?.original),
        metric: 'probability',
        headline: credits === undefined || credits === null ? '' : `${credits} credits used`,
      },
      windows: mergeAdjacent(text, windows),
    };
  },

  async test({ apiKey }, limits) {
    const url = `${hostOf('originality')}/api/v1/account/credits/balance`;
    const reply = await exchange(NAME, url, { headers: headersFor(apiKey), ...limits });
    if (!reply.isOk) throw failure(NAME, reply);
    const { balance, credits, data } = Object(reply.json);
    const left = balance ?? credits ?? data?.balance;
    if (typeof left !== 'number') return { info: '' };
    return left > 0
      ? { info: `${left} credits available` }
      : { warning: 'The key works, but the account has no credits left.' };
  },
};
