// Whatever happens on the way to an update, the writer hears of it within a limit, and the next try works. The limits are
// those of a writer's run, so this takes a minute: `npm test -- test/installer/downloading.try.ts`.
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { startProgram } from '../e2e/program.ts';
import { INSTALLER, startUpdateServer, type UpdateServer } from '../main/updater/updateServer.ts';

const server = await startUpdateServer('99.0.0');
const program = await startProgram({
  env: { MARROWLEAF_UPDATE_URL: server.url, MARROWLEAF_UPDATE_DELAY_MS: '600000', MARROWLEAF_COUNTRY: 'US' },
});
after(async () => {
  await program[Symbol.asyncDispose]();
  await server[Symbol.asyncDispose]();
});

type Answer = { status?: string; ok?: boolean; message?: string };
const ask = async (channel: string) => {
  const { data } = (await program.page.evaluate(`bookApi.invoke('${channel}')`)) as { data: Answer };
  return data;
};

const changed = Buffer.from(INSTALLER);
changed[200_000]! ^= 1;
const half = INSTALLER.subarray(0, 100_000);
const silence = () => {};
const damaged =
  'The update could not be downloaded (the file that arrived is damaged). You can keep working and try again later.';

const CASES: [string, 'update:check' | 'update:download', UpdateServer['answer'], string, number][] = [
  [
    'HTML for latest.yml',
    'update:check',
    (_, it) => void it.end('<!doctype html><p>Sign in'),
    'No update information was returned.',
    2,
  ],
  ['silence', 'update:check', silence, 'The update server did not answer in time.', 17],
  ['one changed byte', 'update:download', (_, it) => void it.end(changed), damaged, 2],
  [
    'a file that breaks off',
    'update:download',
    (_, it) => it.writeHead(200, { 'content-length': INSTALLER.length }).write(half, () => it.destroy()),
    'The update could not be downloaded (other side closed). You can keep working and try again later.',
    2,
  ],
  [
    'silence after half of it',
    'update:download',
    (_, it) => void it.write(half),
    'The update could not be downloaded (the server stopped sending). You can keep working and try again later.',
    32,
  ],
];

for (const [what, channel, answer, message, seconds] of CASES)
  test(`${what}: ${message}`, async () => {
    server.answer = undefined;
    assert.equal((await ask('update:check')).status, 'available');
    server.answer = answer;
    const began = performance.now();
    assert.equal((await ask(channel)).message, message);
    assert.ok(performance.now() - began < seconds * 1000);
    server.answer = undefined;
    assert.equal((await ask('update:check')).status, 'available');
  });

test('the next try downloads it', async () => {
  assert.deepEqual(await ask('update:download'), { ok: true, server: 'us' });
});
