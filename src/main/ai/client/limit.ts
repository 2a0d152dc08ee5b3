import { AiError } from './aiError.ts';

export interface Limits {
  timeoutMs: number;
  /** Ends the whole exchange, waits included; it then fails as `cancelled`. */
  signal?: AbortSignal;
}

/** What runs under a limit can see it and begin it anew. */
export interface Limit {
  readonly signal: AbortSignal;
  /** Milliseconds until it is over. */
  remaining(): number;
  /** Gives it its whole time again: something has come. */
  restart(): void;
  /** Ends everything under it with this failure. */
  fail(error: AiError): void;
}

/** Timers take no longer time. */
const LONGEST = 2 ** 31 - 1;

/** Runs an exchange until it is complete, out of time or given up by its caller, whatever it waits for by then. */
export async function withinLimit<Result>(
  name: string,
  { timeoutMs, signal: stop }: Limits,
  run: (limit: Limit) => Promise<Result>,
  advice = '',
): Promise<Result> {
  const controller = new AbortController();
  const { signal } = controller;
  const seconds = Math.round(timeoutMs / 1000);
  const late = () =>
    controller.abort(new AiError('timeout', `${name} did not respond within ${seconds} seconds.${advice}`));
  const giveUp = () => controller.abort(new AiError('cancelled', `The request to ${name} was stopped.`));
  let started = 0;
  let timer: NodeJS.Timeout | undefined;
  const restart = () => {
    clearTimeout(timer);
    started = performance.now();
    timer = setTimeout(late, Math.min(timeoutMs, LONGEST));
  };

  if (stop?.aborted) giveUp();
  signal.throwIfAborted();
  stop?.addEventListener('abort', giveUp);
  restart();
  const ended = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
  });
  const remaining = () => timeoutMs - (performance.now() - started);
  try {
    return await Promise.race([run({ signal, remaining, restart, fail: (error) => controller.abort(error) }), ended]);
  } catch (error) {
    throw signal.aborted ? signal.reason : error;
  } finally {
    clearTimeout(timer);
    stop?.removeEventListener('abort', giveUp);
  }
}
