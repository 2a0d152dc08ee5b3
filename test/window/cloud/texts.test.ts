import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { SyncProgress } from '../../../src/shared/cloud/types.ts';
import { badgeOf } from '../../../src/window/cloud/badge.ts';
import type { CloudView } from '../../../src/window/cloud/cloudStatus.ts';
import { syncPasswordMeter } from '../../../src/window/cloud/passwordMeter.ts';
import { statusLine } from '../../../src/window/cloud/statusLine.ts';
import { progressLine } from '../../../src/window/cloud/syncProgress.ts';

const progress = (more: Partial<SyncProgress> = {}): SyncProgress => ({
  direction: 'up',
  booksTotal: 3,
  booksDone: 1,
  filesTotal: 4,
  filesDone: 3,
  bytesTotal: 0,
  bytesDone: 0,
  title: 'Tide',
  ...more,
});
const status = (more: Partial<CloudView> = {}): CloudView => ({
  configured: true,
  enabled: true,
  state: 'ok',
  conflicts: 0,
  ...more,
});

test('the line under the progress bar counts books, files and bytes', () => {
  const cases: [Partial<SyncProgress>, string][] = [
    [{ bytesDone: 524_288, bytesTotal: 2_097_152 }, 'Uploading book 2 of 3: Tide · 3 of 4 files · 0.5 of 2.0 MB · 25%'],
    [
      { booksDone: 3, title: '', bytesDone: 20_000, bytesTotal: 30_000 },
      'Uploading book 3 of 3 · 3 of 4 files · 20 of 29 KB · 67%',
    ],
    [
      { direction: 'down', bytesDone: 0, bytesTotal: 12_582_912 },
      'Downloading book 2 of 3: Tide · 3 of 4 files · 0.0 of 12 MB · 0%',
    ],
    [{}, 'Uploading book 2 of 3: Tide · 3 of 4 files · 0 of 1 KB · 75%'],
  ];
  for (const [more, line] of cases) assert.equal(progressLine(progress(more)), line);
});

test('the badge says what matters most, and what waits', () => {
  const cases: [Partial<CloudView>, string | undefined, flags?: string][] = [
    [{ enabled: false, state: 'off' }, undefined],
    [{ state: 'off' }, undefined],
    [{ enabled: false, state: 'missing' }, 'Sync needs setup', 'warns'],
    [{ conflicts: 2 }, '2 sync conflicts', 'warns'],
    [{ conflicts: 1, state: 'locked' }, '1 sync conflict', 'warns'],
    [{ state: 'locked' }, 'Sync locked', 'warns'],
    [{ state: 'offline', pending: 1 }, 'Sync offline', 'waits'],
    [{ state: 'syncing', pending: 3 }, 'Syncing…'],
    [{ state: 'syncing', progress: progress() }, 'Syncing 75%'],
    [{ pending: 1 }, 'Encrypted sync', 'waits'],
  ];
  for (const [more, label, flags = ''] of cases) {
    const badge = badgeOf(status(more));
    assert.equal(badge?.label, label);
    assert.equal([badge?.warns && 'warns', badge?.waits && 'waits'].filter(Boolean).join(), flags, label);
  }
  assert.match(badgeOf(status({ email: 'ada@example.com' }))!.tooltip, /\(ada@example\.com\)\. Last synced not yet\.$/);
});

test('the settings say how the sync stands', () => {
  const lastSync = new Date().toISOString();
  assert.equal(statusLine(status()), 'Up to date');
  assert.equal(statusLine(status({ pending: 4, lastSync })), 'Changes waiting to sync · last synced just now');
  assert.equal(
    statusLine(status({ pending: 1, lastSync, error: 'The disk is full.' })),
    'Not everything is synced · last synced just now. The disk is full.',
  );
  assert.equal(statusLine(status({ state: 'signedOut' })), 'Sign in to Google Drive again.');
  assert.equal(
    statusLine(status({ state: 'error', error: 'Your Google Drive is full.' })),
    'Your Google Drive is full.',
  );
});

test('a password is judged by its length and its kinds of characters', () => {
  const scores = {
    '': 0,
    abcdefg: 0,
    abcdefgh: 1,
    abcdefghijkl: 2,
    abcdefghijklmnop: 3,
    Abcdefgh12: 2,
    Abcdefghij12: 4,
    'Abcdefghijklmn 1': 4,
  };
  for (const [password, score] of Object.entries(scores))
    assert.equal(syncPasswordMeter(password).score, score, password);
});
