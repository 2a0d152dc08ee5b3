import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { LLMock } from '@copilotkit/aimock';
import type { Host } from '../../src/main/ai/client/hosts.ts';
import { type Answer, errorOf, json, type Request, refusal } from './answer.ts';
import { refusedQuestion } from './chat.ts';
import { COPYLEAKS_TOKEN, detectorAnswer } from './detectors.ts';
import { listFor } from './lists.ts';
import { pictureAnswer } from './pictures.ts';

export type { Request } from './answer.ts';

const SERVICES: Host[] = [
  'anthropic',
  'openai',
  'google',
  'xai',
  'openrouter',
  'deepseek',
  'pangram',
  'originality',
  'gptzero',
  'copyleaks',
  'copyleaks-login',
];

/** The only key that a service takes. */
export const keyOf = (service: Host): string => `${service}-key-0123456789abcdef`;

/** How a request goes wrong. A status is answered with the service's own error, whose message repeats the key. */
export type Fault =
  | 'cut halfway'
  | 'silent halfway'
  | 'silent'
  | 'log-in page'
  | 'redirect'
  | 'error with status 200'
  | { status: number; headers?: Record<string, string>; body?: object };

/** What each question costs, in the words of all providers. */
const USAGE = {
  prompt_tokens: 900,
  completion_tokens: 80,
  input_tokens: 900,
  output_tokens: 80,
  promptTokenCount: 900,
  candidatesTokenCount: 80,
};

/** What a model says; `cut` when it came to its length limit. */
export interface Said {
  content: string;
  /** What it thought before, which is no part of its answer. */
  thoughts?: string;
  cut?: boolean;
}

/**
 * The AI services and detectors on this computer: what they document, they take, answer and refuse. With `await using`
 * they end with the test.
 */
export class AiServices implements AsyncDisposable {
  /** What was asked, the oldest first. */
  readonly requests: Request[] = [];
  /** What a detector is to find. */
  passages: string[] | Promise<string[]> = [];
  /** What a portrait comes out as. */
  picture: Uint8Array = Buffer.alloc(0);
  /** Where redirects lead. */
  elsewhere = '';
  /** What a model says to a question. */
  say: (system: string, user: string) => Said | Promise<Said> = () => ({ content: 'A sound answer.' });

  readonly #server = createServer((request, response) => void this.#serve(request, response));
  readonly #models = new LLMock({ port: 0, logLevel: 'silent' });
  readonly #faults = new Map<Host, Fault[]>();

  static async start(): Promise<AiServices> {
    const services = new AiServices();
    await services.#models
      .on({ predicate: () => true }, async ({ messages }) => {
        const words = (role: string) => JSON.stringify(messages.filter((message) => message.role === role));
        const { content, thoughts: reasoning, cut } = await services.say(words('system'), words('user'));
        return { content, reasoning, finishReason: cut ? 'length' : 'stop', usage: USAGE };
      })
      .start();
    services.#server.listen(0, '127.0.0.1');
    await once(services.#server, 'listening');
    return services;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  /** For `MARROWLEAF_AI_HOSTS`. */
  get hosts(): string {
    return JSON.stringify(Object.fromEntries(SERVICES.map((service) => [service, `${this.url}/${service}`])));
  }

  /** The next requests to a service go wrong, one by one. */
  fail(service: Host, ...faults: Fault[]): void {
    this.#faults.set(service, faults);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    this.#server.close();
    this.#server.closeAllConnections();
    await this.#models.stop();
  }

  async #serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const [, service, path] = incoming.url?.match(/^\/([\w-]+)(\/.*)$/) ?? [];
    const body = await text(incoming).catch(() => '');
    const request: Request = {
      service: service as Host,
      method: incoming.method ?? '',
      path: path ?? '',
      headers: incoming.headers as Record<string, string>,
      body: incoming.headers['content-type'] === 'application/json' ? JSON.parse(body) : body,
    };
    this.requests.push(request);
    const fault = this.#faults.get(request.service)?.shift();
    if (fault === 'silent') return;
    const { status, headers, body: answer } = faulty(fault, request, this.elsewhere) ?? (await this.#answer(request));
    response.writeHead(status, headers);
    if (fault !== 'cut halfway' && fault !== 'silent halfway') return void response.end(answer);
    response.write(answer.slice(0, answer.length / 2), () => {
      if (fault === 'cut halfway') response.destroy();
    });
  }

  async #answer(request: Request): Promise<Answer> {
    const { service } = request;
    if (service !== 'copyleaks-login' && credentialOf(request) !== expectedOf(service))
      return refusal(request, 401, `Incorrect API key provided: ${credentialOf(request)}`);
    return (
      listFor(request) ??
      detectorAnswer(request, await this.passages, keyOf('copyleaks')) ??
      pictureAnswer(request, this.picture) ??
      refusedQuestion(request) ??
      (await this.#ask(request))
    );
  }

  async #ask({ path, headers, body }: Request): Promise<Answer> {
    const { 'content-length': _, host: __, connection: ___, 'accept-encoding': ____, ...rest } = headers;
    const reply = await fetch(this.#models.url + path, { method: 'POST', headers: rest, body: JSON.stringify(body) });
    const type = reply.headers.get('content-type') ?? '';
    return { status: reply.status, headers: { 'content-type': type }, body: await reply.text() };
  }
}

const expectedOf = (service: Host) => (service === 'copyleaks' ? COPYLEAKS_TOKEN : keyOf(service));

const credentialOf = ({ headers }: Request): string =>
  headers['x-api-key'] ??
  headers['x-goog-api-key'] ??
  headers['x-oai-api-key'] ??
  headers.authorization?.replace('Bearer ', '') ??
  '';

function faulty(fault: Fault | undefined, request: Request, elsewhere: string): Answer | undefined {
  const { service, body } = request;
  const credential = credentialOf(request) || body?.key;
  if (fault === 'log-in page')
    return { status: 200, headers: { 'content-type': 'text/html' }, body: '<!doctype html><title>Wi-Fi</title>' };
  if (fault === 'redirect') return { status: 307, headers: { location: elsewhere + request.path }, body: '' };
  if (fault === 'error with status 200') return json(errorOf(service, 529, `Overloaded, ${credential}`));
  if (typeof fault !== 'object') return undefined;
  const { status, headers, body: own } = fault;
  return json(own ?? errorOf(service, status, `Something about ${credential} is wrong.`), status, headers);
}
