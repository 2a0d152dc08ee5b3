import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createDrive, DRIVE_ENDPOINTS, type DriveOptions } from '../../../src/main/cloud/drive.ts';
import type { HttpAnswer, HttpRequest } from '../../../src/main/cloud/http.ts';

const broken = Object.assign(new Error('socket hang up'), { code: 'ECONNRESET' });
const reason = (text: string) => ({ error: { message: `It says ${text}`, errors: [{ reason: text }] } });

type Answer = Error | number | { status?: number; body?: object; location?: string };

/** A client whose requests get the given answers, one after the other; the last one stays. */
function driveThat(answers: Answer[], options: Partial<DriveOptions> = {}) {
  const asked: { address: URL; request: HttpRequest }[] = [];
  const waits: number[] = [];
  const log: string[] = [];
  const drive = createDrive({
    getToken: async (force) => (force ? 'fresh' : 'known'),
    wait: async (ms) => waits.push(ms),
    log: (line) => log.push(line),
    async http(address, request): Promise<HttpAnswer> {
      asked.push({ address: new URL(address), request });
      const answer = answers[Math.min(asked.length, answers.length) - 1]!;
      if (answer instanceof Error) throw answer;
      const {
        status = 200,
        body = { id: 'f' },
        location = null,
      } = typeof answer === 'number' ? { status: answer } : answer;
      const bytes = Buffer.from(JSON.stringify(body));
      return { status, headers: { get: () => location }, arrayBuffer: async () => new Uint8Array(bytes).buffer };
    },
    ...options,
  });
  return { drive, asked, waits, log };
}

test('a request is repeated as its failure suggests, and no more often', async () => {
  const cases: [answers: Answer[], waits: number[], failure?: object][] = [
    [[200], []],
    [[401, 200], []],
    [[401], [], { code: 'HTTP', status: 401 }],
    [
      [503, 503, 503, 200],
      [1000, 2000, 4000],
    ],
    [[503], [1000, 2000, 4000], { code: 'HTTP', status: 503 }],
    [[broken, 200], [800]],
    [[broken], [800], { code: 'OFFLINE', message: 'Google Drive could not be reached (ECONNRESET).' }],
    [[429, broken], [1000], { code: 'OFFLINE' }],
    [[{ status: 403, body: reason('userRateLimitExceeded') }, 200], [1000]],
    [[{ status: 403, body: reason('storageQuotaExceeded') }], [], { code: 'QUOTA' }],
    [[{ status: 403, body: reason('other') }], [], { code: 'FORBIDDEN', message: /It says other/ }],
    [[404], [], { code: 'NOT_FOUND' }],
  ];
  for (const [answers, expected, failure] of cases) {
    const { drive, asked, waits, log } = driveThat(answers);
    if (failure) await assert.rejects(drive.meta('a/b'), failure);
    else assert.equal((await drive.meta('a/b')).id, 'f');
    assert.deepEqual(waits, expected);
    assert.match(asked[0]!.address.pathname, /a%2Fb$/);
    assert.doesNotMatch(log.join(), /a%2Fb/);
  }
});

test('a large file goes in a request of its own, and only to Google', async () => {
  const limit = 5 * 2 ** 20;
  const small = driveThat([200]);
  await small.drive.create('o_1', Buffer.alloc(limit));
  assert.equal(small.asked.length, 1);
  const place = `${DRIVE_ENDPOINTS.upload}/files?upload_id=1`;
  const large = driveThat([{ location: place }, 200]);
  await large.drive.create('o_1', Buffer.alloc(limit + 1));
  assert.deepEqual(
    large.asked.map(({ request }) => [request.method, Buffer.byteLength(request.body!) > limit]),
    [
      ['POST', false],
      ['PUT', true],
    ],
  );
  for (const location of [undefined, 'https://elsewhere.example/files'])
    await assert.rejects(driveThat([{ location }]).drive.create('o_1', Buffer.alloc(limit + 1)), {
      message: 'Google Drive did not start the upload.',
    });
});

test('a file that must not be there twice is looked for before it is sent again', async () => {
  const content = Buffer.from('"sealed"');
  const listed = { body: { files: [{ id: 'f', name: 'b_1' }] } };
  const lost = driveThat([broken, listed, { body: 'sealed' as never }]);
  assert.equal((await lost.drive.create('b_1', content, {}, { once: true })).id, 'f');
  const taken = driveThat([503, listed, { body: 'other' as never }]);
  await assert.rejects(taken.drive.create('b_1', content, {}, { once: true }), { code: 'EXISTS' });
  const free = driveThat([503, { body: { files: [] } }, { body: { id: 'new' } }]);
  assert.equal((await free.drive.create('b_1', content, {}, { once: true })).id, 'new');
});

test('an update that got lost is sent again over the version that it was meant for, and over no other', async () => {
  const content = Buffer.from('"sealed"');
  const same = driveThat([broken, { body: { id: 'f', version: '4' } }, { body: { id: 'f', version: '5' } }]);
  assert.equal((await same.drive.update('f', content, '4')).version, '5');
  const other = driveThat([503, { body: { id: 'f', version: '5' } }]);
  await assert.rejects(other.drive.update('f', content, '4'), { code: 'EXISTS' });
  assert.equal(other.asked.filter(({ request }) => request.method === 'PATCH').length, 1);
});
