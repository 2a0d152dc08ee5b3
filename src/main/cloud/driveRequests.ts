import { setTimeout as sleep } from 'node:timers/promises';
import { listOf, recordOf, textOf } from '../../shared/book/values.ts';
import { APP_NAME } from '../../shared/brand.ts';
import { reasonOf } from '../disk.ts';
import { LibraryError } from '../libraryError.ts';
import { type HttpAnswer, type HttpClient, type HttpRequest, textOfAnswer } from './http.ts';

export class DriveError extends LibraryError {
  declare readonly status: number;

  constructor(code: string, message: string, status = 0) {
    super(code, message, { status });
  }
}

export interface RequestOptions {
  /** With `force`, a fresh one from Google. */
  getToken(force: boolean): Promise<string>;
  timeoutMs?: number;
  http: HttpClient;
  wait?(ms: number): Promise<unknown>;
  log?(line: string): void;
  /** Ends requests that are under way: they fail with its reason. */
  signal?(): AbortSignal | undefined;
  /** Google wants fewer requests. */
  onRateLimit?(): void;
}

export interface Sending extends HttpRequest {
  /** The answer's body is left to whoever asked. */
  raw?: boolean;
  /** Asked before the request is sent again though it may have taken effect. What it finds is the answer. */
  settled?(): Promise<object | undefined>;
}

/** An answer that is no refusal: unread, or with its record. */
type Received = HttpAnswer | Record<string, unknown>;

/** Gives what sends a request to Google Drive, again where that helps, until it has an answer that counts. */
export function driveRequests({
  getToken,
  timeoutMs = 60_000,
  http,
  wait = sleep,
  log = () => {},
  signal: stopSignal = () => undefined,
  onRateLimit = () => {},
}: RequestOptions) {
  const limitFor = (body: HttpRequest['body'], raw: boolean) =>
    raw && !body ? 5 * timeoutMs : timeoutMs + Math.round((body ? Buffer.byteLength(body) : 0) / 50);

  return async function request(address: string, { raw = false, settled, ...sent }: Sending): Promise<Received> {
    const what = nameOf(address, sent);
    let isForced = false;
    for (let attempt = 0; ; attempt++) {
      const token = await getToken(isForced);
      const limit = limitFor(sent.body, raw);
      const stop = stopSignal();
      const timeout = AbortSignal.timeout(limit);
      const signal = stop ? AbortSignal.any([timeout, stop]) : timeout;
      const headers = { ...sent.headers, Authorization: `Bearer ${token}` };
      const start = performance.now();
      let answer: HttpAnswer;
      let text = '';
      try {
        answer = await http(address, { ...sent, headers, signal });
        const took = Math.round((performance.now() - start) / 1000);
        if (took > 15) log(`${what}: slow answer (${took} s, HTTP ${answer.status})`);
        if (!raw || answer.status >= 400) text = await textOfAnswer(answer);
      } catch (error) {
        stop?.throwIfAborted();
        const isLate = timeout.aborted;
        const reason = isLate ? `no answer within ${Math.round(limit / 1000)} s` : `failed (${reasonOf(error)})`;
        log(`${what}: ${reason}${attempt === 0 ? ', trying again' : ''}`);
        if (attempt > 0) throw isLate ? silent(limit) : unreachable(error);
        await wait(800);
        const made = await settled?.();
        if (made) return { ...made };
        continue;
      }
      const { status } = answer;
      if (status < 300) return raw ? answer : recordFrom(text);
      log(`${what}: HTTP ${status}`);
      if (status === 401 && !isForced) {
        isForced = true;
        continue;
      }
      const { reason, message } = reasonIn(text);
      const isLimit = status === 429 || (status === 403 && /rateLimit/i.test(reason));
      if (isLimit) onRateLimit();
      const mayPass = isLimit || [500, 502, 503, 504].includes(status);
      if (!mayPass || attempt >= 3) throw refused(status, reason, message, text);
      await wait(1000 * 2 ** attempt);
      const made = isLimit ? undefined : await settled?.();
      if (made) return { ...made };
    }
  };
}

/** How the log names a request: without the ids of files. */
function nameOf(address: string, { method = 'GET', body }: HttpRequest): string {
  const path = new URL(address).pathname.replace(/\/files\/.+/, '/files/…');
  const size = body ? Buffer.byteLength(body) : 0;
  return `${method} ${path}${size > 4096 ? ` (${Math.round(size / 1024)} KB)` : ''}`;
}

/** The record in an answer. A network that wants a sign-in of its own answers everything with its page. */
function recordFrom(text: string): Record<string, unknown> {
  try {
    return text ? recordOf(JSON.parse(text)) : {};
  } catch {
    throw new DriveError('OFFLINE', 'Google Drive could not be reached (something else answered in its place).');
  }
}

function reasonIn(refusal: string): { reason: string; message: string } {
  try {
    const error = recordOf(recordOf(JSON.parse(refusal)).error);
    return { reason: textOf(recordOf(listOf(error.errors)[0]).reason), message: textOf(error.message) };
  } catch {
    return { reason: '', message: '' };
  }
}

const silent = (limit: number) =>
  new DriveError(
    'OFFLINE',
    `Google Drive did not answer within ${Math.round(limit / 1000)} seconds. Check your internet connection; ${APP_NAME} will try again.`,
  );

const unreachable = (error: unknown) =>
  new DriveError('OFFLINE', `Google Drive could not be reached (${reasonOf(error)}).`);

function refused(status: number, reason: string, message: string, body: string): DriveError {
  if (status === 403 && reason === 'storageQuotaExceeded')
    return new DriveError(
      'QUOTA',
      'Your Google Drive is full. Free up space in Google Drive, then sync again.',
      status,
    );
  if (status === 403)
    return new DriveError(
      'FORBIDDEN',
      `Google Drive refused the request (${message || reason || 'HTTP 403'}).`,
      status,
    );
  if (status === 404) return new DriveError('NOT_FOUND', 'That file is no longer in Google Drive.', status);
  const said = body && `: ${body.slice(0, 160)}`;
  return new DriveError('HTTP', `Google Drive answered HTTP ${status}${said}.`, status);
}
