import assert from 'node:assert/strict';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { after, test } from 'node:test';
import { type Failure, type Google, type Operation, startGoogle } from './google.ts';

// A fault that did not happen would let every test pass that goes by it.

const google = await startGoogle();
after(() => google[Symbol.asyncDispose]());
const token = await signIn(google);

/** Signs in as a browser does, and gives the access token. */
async function signIn({ url }: Google): Promise<string> {
  const program = createServer((_, answer) => answer.end()).listen(0, '127.0.0.1');
  await once(program, 'listening');
  const redirect = `http://127.0.0.1:${(program.address() as AddressInfo).port}`;
  const app = { client_id: 'app', redirect_uri: redirect };
  const scope = 'https://www.googleapis.com/auth/drive.appdata';
  const asked = new URLSearchParams({ ...app, response_type: 'code', scope });
  const back = await fetch(`${url}/o/oauth2/v2/auth?${asked}`);
  program.close();
  const code = new URL(back.url).searchParams.get('code')!;
  const body = new URLSearchParams({ ...app, grant_type: 'authorization_code', code });
  const answer = await fetch(`${url}/token`, { method: 'POST', body });
  return ((await answer.json()) as { access_token: string }).access_token;
}

const ask = (path: string, options: RequestInit = {}) =>
  fetch(google.url + path, { ...options, headers: { authorization: `Bearer ${token}`, ...options.headers } });

/** Uploads a text in two parts, as a new file. */
const create = (name: string, text: string) =>
  ask('/upload/drive/v3/files?uploadType=multipart&fields=id,name', {
    method: 'POST',
    headers: { 'content-type': 'multipart/related; boundary=x' },
    body: `--x\r\ncontent-type: application/json\r\n\r\n${JSON.stringify({ name, parents: ['appDataFolder'] })}\r\n--x\r\n\r\n${text}\r\n--x--`,
  });

const names = async () => (await google.files()).map(({ name }) => name);

const outcome = async (answer: Promise<Response>) =>
  answer.then(async (response) => `${response.status} ${(await response.text()).slice(0, 5)}`).catch(() => 'cut');

test('a fault befalls the chosen request in its own way, before or after it took effect', async () => {
  const cases: [how: Failure, answer: RegExp, takesEffect: boolean][] = [
    ['cut before', /^cut$/, false],
    ['cut after', /^cut$/, true],
    ['cut halfway', /^cut$/, true],
    ['error after', /^500/, true],
    ['wrong bytes', /^200 z/, true],
    ['other page', /^200 <!doc/, false],
    ['unauthorized', /^401/, false],
    ['rate limit', /^403/, false],
    ['too many requests', /^429/, false],
    ['unavailable', /^503/, false],
  ];
  for (const [how, answer, takesEffect] of cases) {
    await google.fail({ how, on: 'create', after: 1 });
    assert.match(await outcome(create(`${how} 1`, 'text')), /^200 \{/, how);
    assert.match(await outcome(create(`${how} 2`, 'text')), answer, how);
    assert.equal((await names()).includes(`${how} 2`), takesEffect, how);
  }
});

test('silence lasts until it is mended', async () => {
  await google.fail({ how: 'silent', times: Infinity });
  const signal = AbortSignal.timeout(200);
  await assert.rejects(ask('/drive/v3/about?fields=user', { signal }), { name: 'TimeoutError' });
  await google.mend();
  assert.equal((await ask('/drive/v3/about?fields=user')).status, 200);
  assert.deepEqual((await google.seen()).slice(-2), ['about', 'about'] satisfies Operation[]);
});

test('a list can lag behind, and a download be damaged', async () => {
  const list = async () => {
    const answer = await ask('/drive/v3/files?spaces=appDataFolder&pageSize=1000');
    return ((await answer.json()) as { files: { id: string; name: string }[] }).files;
  };
  const before = await list();
  await create('new', 'A sealed text');
  await google.fail({ how: 'late list' });
  assert.deepEqual(await list(), before);
  const { id } = (await list()).find(({ name }) => name === 'new')!;
  const download = async () => (await ask(`/drive/v3/files/${id}?alt=media`)).text();
  await google.fail({ how: 'wrong bytes' });
  const damaged = await download();
  assert.equal(damaged.length, 13);
  assert.notEqual(damaged, 'A sealed text');
  assert.equal(await download(), 'A sealed text');
});
