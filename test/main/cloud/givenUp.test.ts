import assert from 'node:assert/strict';
import { after, type TestContext, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import type { CloudSync } from '../../../src/main/cloud/cloudSync.ts';
import { http } from '../../../src/main/cloud/http.ts';
import { startGoogle } from '../../cloud/google.ts';
import { computer, ONE, PASSWORD, settle, TIDE, together, using } from './computers.ts';

// The writer turns back while something is on its way.

const google = await startGoogle();
after(() => google[Symbol.asyncDispose]());

/** Does `work` again and again, and has the writer turn back at its first request, its second, and so on to the last. */
async function turnBackAtEach(
  t: TestContext,
  work: (cloud: CloudSync) => Promise<unknown>,
  turnBack: (cloud: CloudSync) => unknown,
  check: (secrets: string[], outcome: string) => unknown,
): Promise<void> {
  let left = 0;
  let turned: unknown;
  const desk = await computer(t, 'desk', {
    ...using(google),
    http(address, request) {
      if (--left === 0) turned = turnBack(desk.cloud);
      return http(address, request);
    },
  });
  for (let place = 1; ; place++) {
    left = place;
    const outcome = await work(desk.cloud).then(
      () => 'done',
      ({ code }) => code,
    );
    await turned;
    if (left > 0) break;
    const { token, dataKey } = desk.settings.cloud;
    assert.deepEqual([desk.cloud.status().state, desk.cloud.status().enabled], ['off', false], `at request ${place}`);
    await check([token, dataKey], outcome);
  }
  left = Infinity;
  await desk.cloud.deleteCloudCopy();
}

test('a sign-in that is given up leaves nothing, however far it has got', (t) =>
  turnBackAtEach(
    t,
    (cloud) => cloud.signIn(),
    (cloud) => cloud.cancelSignIn(),
    (secrets, outcome) => assert.deepEqual([...secrets, outcome], ['', '', 'CANCELED']),
  ));

test('with sync on, a sign-in that is given up counts only where the library of this bookshelf is', async (t) => {
  await using own = await startGoogle();
  await using other = await startGoogle();
  let account = own;
  const desk = await computer(t, 'desk', {
    ...using(own),
    openBrowser: (address) => using(account).openBrowser!(address.replace(own.url, account.url)),
    http: (address, request) => http(address.replace(own.url, account.url), request),
  });
  await together(desk);
  const giveUp = async () => {
    await desk.cloud.cancelSignIn();
    account = own;
    await desk.restart();
    return (await desk.cloud.sync()).state;
  };

  account = other;
  assert.equal((await desk.cloud.signIn()).existing, false);
  assert.equal((await desk.cloud.sync()).state, 'ok', 'no pass looks for the library there');
  assert.equal(await giveUp(), 'ok');

  account = other;
  await desk.cloud.signIn();
  const making = desk.cloud.create({ password: PASSWORD, remember: true });
  const [state] = await Promise.all([giveUp(), assert.rejects(making, { code: 'CANCELED' })]);
  assert.deepEqual([state, await other.files()], ['ok', []]);

  await own.revoke();
  assert.equal((await desk.cloud.sync()).state, 'signedOut');
  await desk.cloud.signIn();
  assert.equal(await giveUp(), 'ok');

  account = other;
  await desk.cloud.signIn();
  await desk.cloud.create({ password: PASSWORD, remember: true });
  await desk.restart();
  assert.equal((await desk.cloud.sync()).state, 'ok', 'the new library is in use');
});

test('a sync under way does not go on in another account that is signed in to meanwhile', async (t) => {
  const desk = await computer(t, 'desk', using(google), TIDE);
  await together(desk);
  await desk.put({ 'Tide/images/map.png': 'A map' });
  await google.fail({ how: 'silent', on: 'create', times: Infinity });
  await google.seen();
  const steps: string[] = [];
  const pass = desk.cloud.sync().then(() => steps.push('the sync ends'));
  while (!(await google.seen()).includes('create'));
  await desk.cloud.signIn();
  steps.push('signed in');
  await google.mend();
  await pass;
  assert.deepEqual(steps, ['the sync ends', 'signed in']);
  assert.equal((await desk.cloud.sync()).pending, 0);
  await desk.cloud.deleteCloudCopy();
});

test('turned off while its library is being made, cloud sync stays off, and no library is in the way', async (t) => {
  const setUp = async (cloud: CloudSync) => {
    if (cloud.status().email === '') await cloud.signIn();
    await cloud.create({ password: PASSWORD, remember: true });
  };
  await turnBackAtEach(
    t,
    setUp,
    (cloud) => cloud.turnOff(),
    async (secrets, outcome) => {
      assert.deepEqual([...secrets, outcome], ['', '', 'CANCELED']);
      assert.deepEqual(await google.files(), []);
    },
  );
});

test('turned off while it is being unlocked, even twice at once, cloud sync stays off', async (t) => {
  const lap = await computer(t, 'lap', using(google), TIDE);
  const recoveryKey = await together(lap);
  const join = (cloud: CloudSync) => cloud.join({ recoveryKey, remember: true });
  await turnBackAtEach(
    t,
    async (cloud) => {
      await cloud.signIn();
      await Promise.all([join(cloud), join(cloud)]);
    },
    (cloud) => cloud.turnOff(),
    (secrets) => assert.deepEqual(secrets, ['', '']),
  );
});

test('a choice between two texts does not wait for a sync that goes on and on', async (t) => {
  const desk = await computer(t, 'desk', using(google), TIDE);
  const lap = await computer(t, 'lap', using(google));
  await together(desk, lap);
  for (const each of [desk, lap]) await each.put({ [ONE]: `The sea of the ${each.name}.\n` });
  await desk.cloud.sync();
  await lap.cloud.sync();
  const [conflict] = await lap.cloud.conflicts();
  await google.fail({ how: 'silent', on: 'list' });
  const pass = lap.cloud.sync();
  const choice = lap.cloud.resolve(conflict!.id, 'local');
  const isSoon = await Promise.race([choice.then(() => true), sleep(20_000, false, { ref: false })]);
  assert.ok(isSoon);
  await pass;
  await settle(lap, desk);
  assert.equal((await desk.shelf())[ONE], 'The sea of the lap.\n');
  await desk.cloud.deleteCloudCopy();
});
