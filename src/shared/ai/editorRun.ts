import { isRecord, isSet, listOf, numberOr, recordsOf, textOf } from '../book/values.ts';
import type { EditorIssue, EditorRun } from './types.ts';

export const SEVERITIES: readonly EditorIssue['severity'][] = ['low', 'medium', 'high'];

/** A chapter's review as it is stored, by whatever program; nothing for what is none. Members keep their order. */
export function cleanEditorRun(run: unknown): EditorRun | undefined {
  if (!isRecord(run) || run.status !== 'done' || !Array.isArray(run.issues)) return undefined;
  return {
    ...run,
    status: 'done',
    providerName: textOf(run.providerName),
    provider: textOf(run.provider),
    model: textOf(run.model),
    scope: run.scope === 'selection' ? 'selection' : 'chapter',
    checks: listOf(run.checks).map(textOf),
    from: numberOr(run.from, 0),
    ...('to' in run && { to: numberOr(run.to, 0) }),
    review: textOf(run.review),
    issues: recordsOf(run.issues).flatMap(cleanIssue),
    truncated: isSet(run.truncated),
    date: textOf(run.date),
  };
}

/** A finding without a quote could not be found again: it goes. */
function cleanIssue(issue: Record<string, unknown>, at: number): EditorRun['issues'] {
  const { quote } = issue;
  if (typeof quote !== 'string') return [];
  const texts = ['character', 'entrySection', 'entryText', 'before', 'after'].filter((key) => key in issue);
  const marks = ['applied', 'dismissed', 'entryUpdated', 'ambiguous'].filter((key) => key in issue);
  return [
    {
      ...issue,
      id: textOf(issue.id) || `i${at}`,
      category: textOf(issue.category),
      quote,
      problem: textOf(issue.problem),
      suggestion: textOf(issue.suggestion),
      severity: SEVERITIES.find((severity) => severity === issue.severity) ?? 'medium',
      ...Object.fromEntries(texts.map((key) => [key, textOf(issue[key])])),
      ...Object.fromEntries(marks.map((key) => [key, isSet(issue[key])])),
    },
  ];
}
