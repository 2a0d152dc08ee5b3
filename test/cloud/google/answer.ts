import type { IncomingMessage } from 'node:http';

export interface Answer {
  status: number;
  headers?: Record<string, string>;
  body?: Buffer;
}

/** A request whose body has arrived. */
export interface Request {
  method: string;
  url: URL;
  headers: IncomingMessage['headers'];
  body: Buffer;
}

export function json(value: unknown, status = 200, headers: Record<string, string> = {}): Answer {
  return {
    status,
    headers: { 'content-type': 'application/json; charset=UTF-8', ...headers },
    body: Buffer.from(JSON.stringify(value, null, 1)),
  };
}

/** A request that the Drive refuses, with its reason in the form that Google documents. */
export class Refusal extends Error {
  readonly status: number;
  readonly reason: string;
  readonly location: string | undefined;

  constructor(status: number, reason: string, message: string, location?: string) {
    super(message);
    this.status = status;
    this.reason = reason;
    this.location = location;
  }

  get answer(): Answer {
    const { status, reason, message, location } = this;
    const where = location ? { locationType: status === 401 ? 'header' : 'parameter', location } : {};
    return json(
      { error: { code: status, message, errors: [{ message, domain: 'global', reason, ...where }] } },
      status,
    );
  }
}
