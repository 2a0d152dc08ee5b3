import type { Host } from '../../src/main/ai/client/hosts.ts';

export interface Answer {
  status: number;
  headers?: Record<string, string>;
  body: string;
}

/** A request whose body has arrived. */
export interface Request {
  service: Host;
  method: string;
  /** Behind the service's host, with the query. */
  path: string;
  headers: Record<string, string>;
  // biome-ignore lint/suspicious/noExplicitAny: the JSON of a request, which each service looks through
  body: any;
}

export const json = (value: unknown, status = 200, headers: Record<string, string> = {}): Answer => ({
  status,
  headers: { 'content-type': 'application/json', ...headers },
  body: JSON.stringify(value),
});

/** The names that Google's and Anthropic's errors have beside their status. */
const GOOGLE_STATUS: Record<number, string> = {
  400: 'INVALID_ARGUMENT',
  401: 'UNAUTHENTICATED',
  403: 'PERMISSION_DENIED',
  404: 'NOT_FOUND',
  429: 'RESOURCE_EXHAUSTED',
  500: 'INTERNAL',
  503: 'UNAVAILABLE',
};
const ANTHROPIC_TYPE: Record<number, string> = {
  400: 'invalid_request_error',
  401: 'authentication_error',
  402: 'billing_error',
  404: 'not_found_error',
  429: 'rate_limit_error',
  500: 'api_error',
  529: 'overloaded_error',
};

/** An error as the service's documentation gives it. */
export function errorOf(service: Host, status: number, message: string): object {
  if (service === 'anthropic')
    return { type: 'error', error: { type: ANTHROPIC_TYPE[status] ?? 'api_error', message } };
  if (service === 'google') return { error: { code: status, message, status: GOOGLE_STATUS[status] } };
  if (service === 'openrouter') return { error: { code: status, message } };
  if (service === 'pangram') return { detail: message };
  if (service === 'originality') return { success: false, message };
  if (service === 'gptzero') return { error: message };
  if (service === 'copyleaks' || service === 'copyleaks-login')
    return { error: { type: 'api_error', id: 'error', code: 1, message } };
  return { error: { message, type: 'invalid_request_error', param: null, code: null } };
}

export const refusal = ({ service }: Request, status: number, message: string): Answer =>
  json(errorOf(service, status, message), status);
