import { usableKey } from '../client/fetchJson.ts';
import { exchange } from '../client/http.ts';
import { hostOf, type Json } from '../client/index.ts';
import { aiWindow, locateSegments, mergeAdjacent } from './passages.ts';
import { type DetectorService, failure, percent } from './service.ts';

const NAME = 'GPTZero';
const LIKELY = 0.5;
const TEST_SENTENCE = 'This short sentence is only used to confirm that the API key works correctly.';

export const gptzero: DetectorService = {
  async check({ apiKey }, text, { timeoutMs, signal }) {
    const reply = await exchange(NAME, `${hostOf('gptzero')}/v2/predict/text`, {
      method: 'POST',
      headers: { 'x-api-key': usableKey(NAME, apiKey), accept: 'application/json' },
      body: { document: text, multilingual: false },
      timeoutMs,
      signal,
    });
    if (!reply.isOk) throw failure(NAME, reply);
    const answer = Object(reply.json);
    const document = Object(answer.documents?.[0] ?? answer);
    const { class_probabilities: probabilities = {}, predicted_class: prediction } = document;
    const flagged = (Array.isArray(document.sentences) ? document.sentences : []).filter(isFlagged);
    const places = locateSegments(
      text,
      flagged.map(({ sentence }: Json) => String(sentence ?? '')),
    );
    const windows = places.flatMap((place, i) => (place ? aiWindow(place, flagged[i].generated_prob) : []));
    return {
      summary: {
        aiPercent: percent(probabilities.ai ?? document.completely_generated_prob ?? document.average_generated_prob),
        assistedPercent: percent(probabilities.mixed),
        humanPercent: percent(probabilities.human),
        metric: 'probability',
        headline: prediction ? `Predicted: ${prediction}` : String(document.result_message ?? ''),
      },
      windows: mergeAdjacent(text, windows),
    };
  },

  /** There is no free way to try a key out. */
  async test(settings, limits) {
    await gptzero.check(settings, TEST_SENTENCE, limits);
    return { info: 'Key accepted (a few words of credit were used)' };
  },
};

const isFlagged = (sentence: Json): boolean =>
  sentence?.highlight_sentence_for_ai === true || Number(sentence?.generated_prob) >= LIKELY;
