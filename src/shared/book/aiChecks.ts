import type { AiCheck, AiCheckPassage } from './types.ts';
import { isRecord, isSet, numberOr, stringOf, textOf } from './values.ts';

const MAX_PASSAGES = 2000;
const MAX_QUOTE = 100_000;

const REPORT_TEXTS = ['version', 'reportDate', 'reportId'] as const;

/** A chapter's check as it is stored, by whatever program; nothing for what is none. */
export function cleanAiCheck(check: unknown): AiCheck | undefined {
  if (!isRecord(check)) return undefined;
  const percent = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null);
  const { source, passages, ...rest } = check;
  return {
    ...rest,
    detector: textOf(check.detector),
    detectorName: textOf(check.detectorName),
    ...(source === 'report' && { source }),
    aiPercent: percent(check.aiPercent),
    assistedPercent: percent(check.assistedPercent),
    humanPercent: percent(check.humanPercent),
    metric: check.metric === 'probability' ? 'probability' : 'share',
    scope: check.scope === 'selection' ? 'selection' : 'chapter',
    words: numberOr(check.words, 0),
    highlighted: numberOr(check.highlighted, 0),
    ...(passages !== undefined && { passages: cleanPassages(passages) }),
    ...Object.fromEntries(REPORT_TEXTS.filter((key) => key in check).map((key) => [key, textOf(check[key])])),
    date: textOf(check.date),
  };
}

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
