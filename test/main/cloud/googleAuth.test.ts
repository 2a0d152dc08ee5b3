import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { createGoogleAuth } from '../../../src/main/cloud/googleAuth.ts';
import { http } from '../../../src/main/cloud/http.ts';
import { startGoogle } from '../../cloud/google.ts';
import { using } from './computers.ts';

const google = await startGoogle();
after(() => google[Symbol.asyncDispose]());
const options = { clientId: 'app', clientSecret: '', endpoints: using(google).endpoints!.auth, http };

const get = async (address: string) => {
  const answer = await fetch(address);
  return `${answer.status} ${/<h1>(.*?)</.exec(await answer.text())?.[1] ?? ''}`;
};

test('the writer signs in with the browser, and stays signed in until Google says no', async () => {
  const auth = createGoogleAuth({ ...options, openBrowser: async (address) => void (await get(address)) });
  const { refreshToken, accessToken, expiresAt } = await auth.signIn();
  assert.ok(accessToken && expiresAt > Date.now() + 60_000);
  assert.ok((await auth.refresh(refreshToken)).accessToken);
  await google.revoke();
  await assert.rejects(auth.refresh(refreshToken), { code: 'REVOKED' });
});

test('only the answer to this very sign-in counts', async () => {
  const pages: Promise<string>[] = [];
  const answering = (query: string, ...paths: string[]) =>
    createGoogleAuth({
      ...options,
      async openBrowser(address) {
        const back = new URL(address).searchParams.get('redirect_uri')!;
        for (const path of [...paths, `/?${query}`]) {
          pages.push(get(back + path));
          await pages.at(-1);
        }
      },
    }).signIn();
  await assert.rejects(answering('code=x&state=guessed', '/favicon.ico'), { code: 'FAILED' });
  await assert.rejects(answering('error=access_denied'), { code: 'DENIED' });
  assert.deepEqual(await Promise.all(pages), [
    '404 ',
    '200 Sign-in was not completed',
    '200 Sign-in was not completed',
  ]);
});

test('a sign-in ends when it is cancelled, takes too long, or another one begins', async () => {
  const auth = createGoogleAuth({ ...options, openBrowser: async () => {} });
  auth.cancel();
  const first = assert.rejects(auth.signIn(), { code: 'CANCELED' });
  const second = assert.rejects(auth.signIn(), { code: 'CANCELED' });
  await first;
  auth.cancel();
  await second;
  await assert.rejects(auth.signIn(20), { code: 'TIMEOUT' });
  await assert.rejects(createGoogleAuth({ ...options, clientId: '', openBrowser: async () => {} }).signIn(), {
    code: 'NOT_CONFIGURED',
  });
});
