import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import type { CloudStatus } from '../../../src/shared/cloud/types.ts';
import type { ipcInvoke, ipcOn } from '../../../src/window/app/request.ts';
import { CloudStatusStore } from '../../../src/window/cloud/cloudStatus.ts';
import { NewRecoveryKey } from '../../../src/window/cloud/newRecoveryKey.ts';
import { CloudSetup } from '../../../src/window/cloud/setup/cloudSetup.ts';

/** Ends what the dialogs of a test watch. */
const closers: (() => void)[] = [];
afterEach(() => {
  for (const close of closers.splice(0)) close();
});

/** A main process that answers as it is told, and keeps a log of what was asked and shown. */
function stage(answers: Record<string, unknown> = {}) {
  const log: string[] = [];
  const listeners: Record<string, (payload: unknown) => void> = {};
  const invoke = (async (channel: string) => {
    log.push(channel);
    const answer = await answers[channel];
    if (answer instanceof Error) throw answer;
    return answer;
  }) as typeof ipcInvoke;
  const on = ((event: string, listener: (payload: unknown) => void) => {
    listeners[event] = listener;
  }) as unknown as typeof ipcOn;
  const status = new CloudStatusStore({ invoke, on });
  const toast = (message: string) => String(log.push(message));
  const setup = new CloudSetup({ invoke, status, toast, onClose: () => void log.push('closed') });
  const close = setup.open();
  closers.push(close);
  const secret = { usesKey: false, password: 'the heron', recoveryKey: '' };
  return {
    log,
    setup,
    status,
    secret,
    close,
    answers,
    tell: (event: string, payload: unknown) => listeners[event]!(payload),
  };
}
const ok = (more: Partial<CloudStatus> = {}) => ({
  enabled: true,
  state: 'ok',
  error: '',
  conflicts: 0,
  books: 1,
  ...more,
});

test('the first computer makes a library, another one joins it', async (t) => {
  await t.test('made, once the password is typed twice and the key is saved', async () => {
    const { setup, log, secret } = stage({
      'cloud:signIn': { email: 'ada@example.com', existing: false },
      'cloud:create': { recoveryKey: 'KEY' },
      'cloud:status': ok(),
    });
    await setup.goOn();
    assert.equal(setup.getView().step, 'create');
    setup.enter({ secret, confirm: 'the hero' });
    assert.equal(setup.goOn(), undefined);
    setup.enter({ confirm: 'the heron' });
    await setup.goOn();
    assert.deepEqual([setup.getView().step, setup.getView().recoveryKey], ['recovery', 'KEY']);
    assert.equal(setup.goOn(), undefined);
    setup.enter({ isKeySaved: true });
    await setup.goOn();
    assert.deepEqual(log.slice(-4), [
      'cloud:begin',
      'cloud:status',
      'Cloud sync is on. Your books are encrypted and backed up to Google Drive.',
      'closed',
    ]);
  });
  await t.test('joined, after a wrong password', async () => {
    const { setup, status, log, secret, answers, tell } = stage({
      'cloud:signIn': { email: '', existing: true },
      'cloud:status': ok({ enabled: false, state: 'off' }),
      'cloud:join': new Error('That password does not unlock your cloud library.'),
    });
    status.start();
    await setup.goOn();
    setup.enter({ secret });
    const joining = setup.goOn();
    assert.equal(setup.canLeave, false, 'nothing carries on in the background yet');
    await joining;
    const { step, error, isBusy } = setup.getView();
    assert.deepEqual([step, error, isBusy], ['join', 'That password does not unlock your cloud library.', false]);
    const joined = Promise.withResolvers<unknown>();
    answers['cloud:join'] = joined.promise;
    const syncing = setup.goOn();
    tell('cloud:state', ok());
    assert.equal(setup.canLeave, true);
    answers['cloud:status'] = ok();
    joined.resolve(ok());
    await syncing;
    assert.deepEqual(log.slice(-2), ['Cloud sync is on. 1 book synced with this computer.', 'closed']);
  });
});

test('a sync that did not finish says why, and can be tried again', async () => {
  const { setup, secret, answers, log } = stage({
    'cloud:signIn': { email: '', existing: true },
    'cloud:status': ok({ error: 'One book could not be read.' }),
  });
  await setup.goOn();
  setup.enter({ secret });
  await setup.goOn();
  const shown = () => [setup.getView().step, setup.getView().failure, setup.getView().isRestSynced];
  assert.deepEqual(shown(), ['failed', 'One book could not be read.', true]);
  answers['cloud:begin'] = new Error('No line.');
  await setup.goOn();
  assert.deepEqual(shown(), ['failed', 'No line.', false]);
  await setup.cancel();
  assert.equal(log.at(-1), 'closed');
  assert.ok(!log.includes('cloud:turnOff'));
});

test('who gives up is signed out again, unless cloud sync was on before', async () => {
  for (const enabled of [false, true]) {
    const { setup, status, log } = stage({
      'cloud:signIn': { email: '', existing: true },
      'cloud:status': ok({ enabled }),
    });
    await status.refresh();
    await setup.goOn();
    await setup.cancel();
    assert.equal(log.includes('cloud:turnOff'), !enabled);
    assert.equal(log.at(-1), 'closed');
  }
});

test('what ends after the dialog closed says nothing any more', async () => {
  const signIn = Promise.withResolvers<unknown>();
  const { setup, log, close } = stage({ 'cloud:signIn': signIn.promise });
  const going = setup.goOn();
  close();
  signIn.resolve(new Error('Sign-in canceled.'));
  await going;
  assert.deepEqual(log, ['cloud:signIn']);
});

test('a sync that stands still for a minute is told of until it moves', async (t) => {
  t.mock.timers.enable({ apis: ['setInterval'] });
  const { setup, secret, status, tell } = stage({
    'cloud:signIn': { email: '', existing: true },
    'cloud:join': new Promise(() => {}),
    'cloud:status': ok(),
  });
  status.start();
  await setup.goOn();
  setup.enter({ secret });
  void setup.goOn();
  tell('cloud:progress', { filesDone: 1, bytesDone: 10 });
  t.mock.timers.tick(60_000);
  assert.equal(setup.getView().isStalled, false);
  t.mock.timers.tick(5000);
  assert.equal(setup.getView().isStalled, true);
  tell('cloud:progress', { filesDone: 2, bytesDone: 10 });
  assert.equal(setup.getView().isStalled, false);
});

test('the window hears of conflicts once for each rise of their count', async () => {
  const { status, tell } = stage({ 'cloud:status': ok() });
  status.start();
  status.start();
  assert.ok(status.noteConflicts(2));
  tell('cloud:progress', null); // the status with both comes a moment later
  assert.deepEqual([status.getView().progress, status.getView().state], [null, 'off']);
  tell('cloud:state', ok({ conflicts: 2 }));
  assert.ok(!status.noteConflicts(2));
  tell('cloud:state', ok({ conflicts: 1 }));
  assert.ok(status.noteConflicts(2));
});

test('a new recovery key is shown also to who has closed its dialog meanwhile', async () => {
  const answer = Promise.withResolvers<unknown>();
  const log: string[] = [];
  const invoke = (async (channel: string) => {
    log.push(channel);
    return answer.promise;
  }) as typeof ipcInvoke;
  const key = new NewRecoveryKey({ invoke, showLater: () => void log.push('shown later') });
  const close = key.open();
  const making = key.make('the heron');
  await key.make('the heron');
  key.forget();
  close();
  answer.resolve({ recoveryKey: 'KEY' });
  await making;
  assert.deepEqual(log, ['cloud:newRecoveryKey', 'shown later']);
  assert.equal(key.getView().recoveryKey, 'KEY');
  key.forget();
  assert.equal(key.getView().recoveryKey, '', 'it is shown once');
});
