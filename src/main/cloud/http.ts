import { Agent, request } from 'undici';

export interface HttpRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  signal?: AbortSignal;
}

export interface HttpAnswer {
  status: number;
  headers: { get(name: string): string | null };
  arrayBuffer(): Promise<ArrayBuffer>;
}

/** Sends a request and gives what came back, whatever its status is. Redirects are not followed: they would take the sign-in along. */
export type HttpClient = (address: string, request: HttpRequest) => Promise<HttpAnswer>;

/** Whoever asks sets the time limit. */
const agent = new Agent({ headersTimeout: 0, bodyTimeout: 0, connections: 16 });

export const http: HttpClient = async (address, options) => {
  const { statusCode, headers, body } = await request(address, { ...options, dispatcher: agent });
  return {
    status: statusCode,
    headers: { get: (name) => [headers[name.toLowerCase()] ?? null].flat()[0] ?? null },
    arrayBuffer: () => body.arrayBuffer(),
  };
};

export const textOfAnswer = async (answer: HttpAnswer): Promise<string> =>
  Buffer.from(await answer.arrayBuffer()).toString();
