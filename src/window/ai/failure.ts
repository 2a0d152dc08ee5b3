import type { AiErrorKind, AiFailure, AiResult } from '../../shared/ai/types.ts';
import { messageOf } from '../app/request.ts';
import type { Toast } from '../kit/toast.ts';

/** A request that fails counts like an answer that says so. */
export const answered = <Answer>(request: Promise<AiResult<Answer>>): Promise<AiResult<Answer>> =>
  request.catch((error) => ({ ok: false, error: { kind: 'unknown', message: messageOf(error) } }));

const TITLES: Partial<Record<AiErrorKind, string>> = {
  quota: 'Out of credits / over budget',
  timeout: 'The AI request timed out',
};

/** Tells the writer why nothing came, unless they have ended it themselves. */
export function tellFailure(toast: Toast, { error }: AiFailure, title: string, where = ''): void {
  if (error.kind !== 'cancelled') toast(error.message, { kind: 'error', title: (TITLES[error.kind] ?? title) + where });
}
