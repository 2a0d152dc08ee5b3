import { createHash, randomBytes } from 'node:crypto';
import { type Answer, json, Refusal, type Request } from './answer.ts';

const SCOPE = 'https://www.googleapis.com/auth/drive.appdata';
const LIFETIME = 3599;

interface Grant {
  clientId: string;
  scope: string;
}

interface Code extends Grant {
  redirect: string;
  challenge: string | null;
  method: string | null;
}

/** Google's sign-in for installed apps. The writer consents to everything at once. */
export class SignIn {
  #codes = new Map<string, Code>();
  #refreshTokens = new Map<string, Grant>();
  #accessTokens = new Map<string, string>();

  /** The consent page, which sends the browser back at once. */
  consent({ url }: Request, isDenied: boolean): Answer {
    const query = url.searchParams;
    const redirect = query.get('redirect_uri') ?? '';
    const clientId = query.get('client_id');
    const scope = query.get('scope');
    if (!clientId || !scope || query.get('response_type') !== 'code' || !isLoopback(redirect))
      return page(400, 'Error 400: invalid_request');
    const back = new URL(redirect);
    if (isDenied) back.searchParams.set('error', 'access_denied');
    else {
      const code = `4/${randomBytes(48).toString('base64url')}`;
      const [challenge, method] = [query.get('code_challenge'), query.get('code_challenge_method')];
      this.#codes.set(code, { clientId, scope, redirect, challenge, method });
      back.searchParams.set('code', code);
      back.searchParams.set('scope', scope);
    }
    const state = query.get('state');
    if (state !== null) back.searchParams.set('state', state);
    return { status: 302, headers: { location: back.href } };
  }

  token({ method, body }: Request): Answer {
    if (method !== 'POST') return refused('invalid_request', 'Only POST is allowed.', 405);
    const form = new URLSearchParams(body.toString());
    const clientId = form.get('client_id');
    if (!clientId) return refused('invalid_request', 'Could not determine client ID from request.');
    switch (form.get('grant_type')) {
      case 'authorization_code': {
        const code = this.#codes.get(form.get('code') ?? '');
        this.#codes.delete(form.get('code') ?? '');
        if (!code || code.clientId !== clientId) return refused('invalid_grant', 'Malformed auth code.');
        if (code.redirect !== form.get('redirect_uri')) return refused('redirect_uri_mismatch', 'Bad Request');
        if (!isVerified(code, form.get('code_verifier'))) return refused('invalid_grant', 'Invalid code verifier.');
        const refreshToken = `1//${randomBytes(48).toString('base64url')}`;
        this.#refreshTokens.set(refreshToken, code);
        return this.#granted(code.scope, { refresh_token: refreshToken });
      }
      case 'refresh_token': {
        const grant = this.#refreshTokens.get(form.get('refresh_token') ?? '');
        if (grant?.clientId !== clientId) return refused('invalid_grant', 'Token has been expired or revoked.');
        return this.#granted(grant.scope);
      }
      default:
        return refused('unsupported_grant_type', `Invalid grant_type: ${form.get('grant_type')}`);
    }
  }

  /** Refuses a request to the Drive without a token that is good for its hidden folder. */
  check({ headers }: Request): void {
    const scope = this.#accessTokens.get(/^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? '');
    if (scope === undefined) throw new Refusal(401, 'authError', 'Invalid Credentials', 'Authorization');
    if (!scope.split(' ').includes(SCOPE))
      throw new Refusal(403, 'insufficientPermissions', 'Request had insufficient authentication scopes.');
  }

  /** Access tokens are no longer good, as after an hour. */
  expire(): void {
    this.#accessTokens.clear();
  }

  /** The writer has taken the app's access back. */
  revoke(): void {
    this.#refreshTokens.clear();
    this.#accessTokens.clear();
  }

  #granted(scope: string, more: object = {}): Answer {
    const token = `ya29.${randomBytes(48).toString('base64url')}`;
    this.#accessTokens.set(token, scope);
    return json({ access_token: token, expires_in: LIFETIME, ...more, scope, token_type: 'Bearer' });
  }
}

/** PKCE (RFC 7636): whoever has the code also began the sign-in. */
function isVerified({ challenge, method }: Code, verifier: string | null): boolean {
  if (challenge === null) return true;
  if (!verifier) return false;
  return challenge === (method === 'S256' ? createHash('sha256').update(verifier).digest('base64url') : verifier);
}

function isLoopback(address: string): boolean {
  const { protocol, hostname } = URL.parse(address) ?? {};
  return protocol === 'http:' && ['127.0.0.1', '[::1]', 'localhost'].includes(hostname!);
}

const refused = (error: string, description: string, status = 400) =>
  json({ error, error_description: description }, status);

export const page = (status: number, text: string): Answer => ({
  status,
  headers: { 'content-type': 'text/html; charset=utf-8' },
  body: Buffer.from(`<!doctype html><html><title>${text}</title><body><p>${text}</p></body></html>`),
});
