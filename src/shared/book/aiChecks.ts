import type { AiCheckPassage } from './types.ts';
import { isRecord, isSet, stringOf, textOf } from './values.ts';

const MAX_PASSAGES = 2000;
const MAX_QUOTE = 100_000;

/** The passages of an AI check as they are stored. A passage without a usable quote could not be found again: it goes. */
export const cleanPassages = (passages: unknown): AiCheckPassage[] =>
  Array.isArray(passages) ? passages.slice(0, MAX_PASSAGES).flatMap(cleanPassage) : [];

function cleanPassage(passage: unknown): AiCheckPassage[] {
  if (!isRecord(passage)) return [];
  const { quote, prefix, suffix, label, score, confidence, humanized, detector } = passage;
  if (typeof quote !== 'string' || !quote.trim() || quote.length > MAX_QUOTE) return [];
  return [
    {
      quote,
      prefix: stringOf(prefix).slice(0, 200),
      suffix: stringOf(suffix).slice(0, 200),
      label: stringOf(label).slice(0, 60),
      ...(typeof score === 'number' && Number.isFinite(score) && { score }),
      ...(isSet(confidence) && { confidence: textOf(confidence).slice(0, 40) }),
      ...(isSet(humanized) && { humanized: true as const }),
      ...(isSet(detector) && { detector: stringOf(detector).slice(0, 60) }),
    },
  ];
}
