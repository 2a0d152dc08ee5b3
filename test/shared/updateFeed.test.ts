import assert from 'node:assert/strict';
import { test } from 'node:test';
import { checkDue, feedUrl, serverFor, UPDATE_FEEDS, US_ZONES } from '../../src/shared/updateFeed.ts';

test('each computer has its own server, by the first that is known of choice, region and time zone', () => {
  const cases = [
    [{}, 'eu', 'unknown'],
    [{ preference: 'us', country: 'DE' }, 'us', 'chosen'],
    [{ country: 'pr' }, 'us', 'region'],
    [{ country: 'CA', timeZone: 'America/New_York' }, 'eu', 'region'],
    [{ country: '419', timeZone: 'Pacific/Guam' }, 'us', 'timezone'],
    [{ timeZone: 'America/Toronto' }, 'eu', 'timezone'],
  ] as const;
  for (const [computer, id, reason] of cases)
    assert.partialDeepStrictEqual(serverFor(computer), { id, reason }, JSON.stringify(computer));
  assert.equal(US_ZONES.size, 59);
});

test('a check is due by the calendar or by whole days', () => {
  const now = new Date(2026, 4, 31, 0, 1);
  const ago = (days: number, ms = 0) => new Date(now.getTime() - days * 86_400_000 - ms).toISOString();
  const cases = [
    ['never', '', false],
    ['weekly', '', true],
    ['weekly', 'last spring', true],
    ['startup', ago(0), true],
    ['hourly', ago(0), true],
    ['daily', ago(0, 120_000), true],
    ['daily', ago(0, 1000), false],
    ['weekly', ago(7, -1), false],
    ['weekly', ago(7), true],
    ['monthly', ago(30), true],
    ['monthly', ago(-2), false],
    ['monthly', ago(-400), true],
  ] as const;
  for (const [frequency, last, isDue] of cases)
    assert.equal(checkDue(frequency, last, now), isDue, `${frequency} ${last}`);
});

test('a server has an address when the build names its bucket', () => {
  assert.equal(feedUrl('eu'), '');
  const address = feedUrl({ ...UPDATE_FEEDS.eu, bucket: 'releases', path: '/marrowleaf/win/' });
  assert.match(address, /^https:\/\/releases\..*eu-central-1.*\/marrowleaf\/win$/);
});
