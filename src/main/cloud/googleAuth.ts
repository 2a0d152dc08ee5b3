import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { recordOf, textOf } from '../../shared/book/values.ts';
import { APP_NAME } from '../../shared/brand.ts';
import { reasonOf } from '../disk.ts';
import { LibraryError } from '../libraryError.ts';
import { type HttpClient, textOfAnswer } from './http.ts';

export const GOOGLE_ENDPOINTS = {
  auth: 'https://accounts.google.com/o/oauth2/v2/auth',
  token: 'https://oauth2.googleapis.com/token',
};

/** Access to a hidden folder of our own in the writer's Drive, and to none of their files. */
const DRIVE_SCOPE = 'https://www.googleapis.com/auth/drive.appdata';

const SIGN_IN_LIMIT = 5 * 60_000;
const TOKEN_LIMIT = 30_000;

class AuthError extends LibraryError {}

export interface GoogleAuthOptions {
  clientId: string;
  clientSecret: string;
  endpoints?: typeof GOOGLE_ENDPOINTS;
  openBrowser(address: string): Promise<void>;
  http: HttpClient;
}

export interface AccessToken {
  accessToken: string;
  /** Milliseconds since 1970. */
  expiresAt: number;
}

export interface GoogleAuth {
  /** Signs the writer in with their browser. A sign-in that still waits ends. */
  signIn(timeoutMs?: number): Promise<AccessToken & { refreshToken: string }>;
  cancel(): void;
  refresh(refreshToken: string): Promise<AccessToken>;
}

const PAGE = {
  done: [
    'You are signed in',
    `${APP_NAME} is connected to your Google Drive. You can close this window and return to ${APP_NAME}.`,
  ],
  failed: ['Sign-in was not completed', `Return to ${APP_NAME} and try again.`],
} as const;

const pageOf = ([title, text]: readonly [string, string]) => `<!doctype html>
<html lang="en"><meta charset="utf-8"><title>${title}</title>
<style>body { margin: 20vh auto; max-width: 30rem; padding: 0 1rem; font: 1.1rem/1.5 Georgia, serif; text-align: center }</style>
<h1>${title}</h1><p>${text}</p></html>`;

const random = (bytes: number) => randomBytes(bytes).toString('base64url');

export function createGoogleAuth(options: GoogleAuthOptions): GoogleAuth {
  const { clientId, clientSecret, endpoints = GOOGLE_ENDPOINTS, openBrowser, http } = options;
  let cancel = () => {};

  /** Asks Google for tokens. */
  async function tokenRequest(grant: Record<string, string>): Promise<Record<string, unknown>> {
    const form = { client_id: clientId, ...(clientSecret && { client_secret: clientSecret }), ...grant };
    const signal = AbortSignal.timeout(TOKEN_LIMIT);
    let status: number;
    let text: string;
    try {
      const answer = await http(endpoints.token, {
        method: 'POST',
        headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
        body: new URLSearchParams(form).toString(),
        signal,
      });
      status = answer.status;
      text = await textOfAnswer(answer);
    } catch (error) {
      throw new AuthError(
        'OFFLINE',
        signal.aborted
          ? 'Google did not answer the sign-in within 30 seconds. Check your internet connection.'
          : `Google could not be reached (${reasonOf(error)}).`,
      );
    }
    const answer = recordIn(text);
    if (status >= 200 && status < 300) return answer;
    if (answer.error === 'invalid_grant')
      throw new AuthError('REVOKED', 'Google no longer accepts this sign-in. Sign in again in Settings → Cloud sync.');
    const reason = textOf(answer.error_description) || textOf(answer.error) || `HTTP ${status}`;
    throw new AuthError('TOKEN', `Google refused the sign-in (${reason}).`);
  }

  const refresh: GoogleAuth['refresh'] = async (refreshToken) =>
    accessOf(await tokenRequest({ grant_type: 'refresh_token', refresh_token: refreshToken }));

  const signIn: GoogleAuth['signIn'] = async (timeoutMs = SIGN_IN_LIMIT) => {
    if (!clientId) throw new AuthError('NOT_CONFIGURED', `Cloud sync is not available in this version of ${APP_NAME}.`);
    cancel();
    const [verifier, state] = [random(48), random(16)];
    const answer = Promise.withResolvers<string>();
    answer.promise.catch(() => {}); // It may fail before anybody waits for it.
    const fail = (code: string, message: string) => answer.reject(new AuthError(code, message));
    const cancelThis = () => fail('CANCELED', 'Sign-in canceled.');
    cancel = cancelThis;
    const server = waitForAnswer(state, answer.resolve, fail);
    const timer = setTimeout(fail, timeoutMs, 'TIMEOUT', 'Google sign-in timed out. Try again.');
    try {
      server.listen(0, '127.0.0.1');
      await once(server, 'listening');
      const redirect = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
      const consent = new URL(endpoints.auth);
      consent.search = new URLSearchParams({
        client_id: clientId,
        redirect_uri: redirect,
        response_type: 'code',
        scope: DRIVE_SCOPE,
        code_challenge: createHash('sha256').update(verifier).digest('base64url'),
        code_challenge_method: 'S256',
        state,
        access_type: 'offline',
        prompt: 'consent',
      }).toString();
      await Promise.race([openBrowser(consent.href), answer.promise]);
      const code = await answer.promise;
      const tokens = await tokenRequest({
        grant_type: 'authorization_code',
        code,
        code_verifier: verifier,
        redirect_uri: redirect,
      });
      return { refreshToken: refreshTokenOf(tokens), ...accessOf(tokens) };
    } finally {
      clearTimeout(timer);
      if (cancel === cancelThis) cancel = () => {};
      server.close();
      server.closeIdleConnections();
    }
  };

  return { signIn, cancel: () => cancel(), refresh };
}

function recordIn(text: string): Record<string, unknown> {
  try {
    return recordOf(JSON.parse(text));
  } catch {
    return {};
  }
}

function accessOf({ access_token, expires_in }: Record<string, unknown>): AccessToken {
  return { accessToken: textOf(access_token), expiresAt: Date.now() + (Number(expires_in) || 3600) * 1000 };
}

function refreshTokenOf({ refresh_token, scope }: Record<string, unknown>): string {
  if (!refresh_token)
    throw new AuthError('NO_REFRESH', `Google did not allow ${APP_NAME} to stay signed in. Try again.`);
  if (scope && !textOf(scope).split(/\s+/).includes(DRIVE_SCOPE))
    throw new AuthError(
      'SCOPE',
      `${APP_NAME} needs permission to keep its own files in your Google Drive. Sign in again and allow it.`,
    );
  return textOf(refresh_token);
}

/** The address that Google sends the writer's browser back to. Whoever does not know `state` signs nobody in. */
function waitForAnswer(
  state: string,
  signedIn: (code: string) => void,
  fail: (code: string, message: string) => void,
): Server {
  return createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1');
    if (pathname !== '/') {
      response.writeHead(404).end();
      return;
    }
    const code = searchParams.get('state') === state && searchParams.get('code');
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', Connection: 'close' });
    response.end(pageOf(code ? PAGE.done : PAGE.failed));
    if (code) signedIn(code);
    else if (searchParams.get('error') === 'access_denied') fail('DENIED', 'Access to Google Drive was not allowed.');
    else fail('FAILED', 'Google sign-in did not complete.');
  });
}
