import assert from 'node:assert/strict';
import { after, beforeEach, test } from 'node:test';
import { runDetector, testDetector } from '../../../src/main/ai/detectors/index.ts';
import { locateSegments, locateWindows, mergeAdjacent } from '../../../src/main/ai/detectors/passages.ts';
import type { DetectorId, DetectorWindow } from '../../../src/shared/ai/types.ts';
import { AiServices, keyOf } from '../../ai/services.ts';

const services = await AiServices.start();
process.env.TALLOWMARK_DOCUMENTS = '/nowhere';
process.env.MARROWLEAF_AI_HOSTS = services.hosts;
after(() => services[Symbol.asyncDispose]());
beforeEach(() => services.requests.splice(0));

const settingsOf = (id: DetectorId) => ({ apiKey: keyOf(id), email: 'writer@example.org' });

test('all detectors flag the same words, each in its own way', async () => {
  const flagged = 'The air was thick with promise. A testament to the night.';
  const text = `“Look,” said Ana. 🌊🌊 The tide was out.\n\n${flagged}\n\n${'Nobody answered her. '.repeat(12)}`;
  services.passages = [flagged];
  const verdicts = ['pangram', 'originality', 'gptzero', 'copyleaks'].map(async (id) => {
    const answer = await runDetector(id, settingsOf(id as DetectorId), text);
    assert.ok(answer.ok, JSON.stringify(answer));
    assert.deepEqual(
      answer.windows.map(({ start, end, label }) => [text.slice(start, end), label]),
      [[flagged, 'AI-Generated']],
      id,
    );
    const { metric, aiPercent, headline } = answer.summary;
    return [id, metric, aiPercent, headline];
  });
  const share = Math.round((flagged.length / text.length) * 1000) / 10;
  assert.deepEqual(await Promise.all(verdicts), [
    ['pangram', 'share', share, 'AI Detected'],
    ['originality', 'probability', 88, '3 credits used'],
    ['gptzero', 'probability', 41, 'Predicted: mixed'],
    ['copyleaks', 'share', share, ''],
  ]);
});

test('sentences are found one behind the other, whatever became of their quotation marks', () => {
  const text = 'No. “It isn’t,” he said. No.';
  const found = (source: string, ...segments: string[]) =>
    locateSegments(source, segments).map((place) => place && source.slice(place.start, place.end));
  assert.deepEqual(locateSegments(text, ['No.', 'No.']), [
    { start: 0, end: 3 },
    { start: 25, end: 28 },
  ]);
  assert.deepEqual(found(text, `"It isn't," he said.`, ' ', 'Gone.'), ['“It isn’t,” he said.', undefined, undefined]);
  // With a blank line in it, offsets of the simplified text would not hold.
  assert.deepEqual(found(`No.\n\n${text}`, `"It isn't," he said.`), [undefined]);
});

test('flagged passages that only white space parts are one', () => {
  const window = (start: number, end: number, score: number | null = null): DetectorWindow => ({
    ...{ start, end, score },
    label: 'AI-Generated',
    confidence: '',
  });
  const joined = mergeAdjacent('One. Two.\n\nThree! Four', [
    window(11, 17, 0.9),
    window(0, 4),
    window(5, 9, 0.6),
    window(19, 22),
  ]);
  assert.deepEqual(joined, [window(0, 17, 0.9), window(19, 22)]);
});

test('offsets that do not fit give way to the passage’s own text', () => {
  const text = '🌊 The sea was grey. The gulls knew.';
  const placed = (window: object) => locateWindows(text, [window]).map(({ start, end }) => text.slice(start, end));
  assert.deepEqual(placed({ start_index: 2, end_index: 19, text: 'The sea was grey.' }), ['The sea was grey.']);
  assert.deepEqual(placed({ start_index: 5, end_index: 9, text: 'The gulls knew.' }), ['The gulls knew.']);
  assert.deepEqual(placed({ start_index: 2, end_index: 5, text: 'Not there' }), ['The']);
  assert.deepEqual(placed({ start_index: 2, end_index: 500 }), ['The sea was grey. The gulls knew.']);
  for (const window of [
    {},
    { text: 'Not there' },
    { start_index: -4, end_index: -1 },
    { start_index: 9, end_index: 9 },
  ])
    assert.deepEqual(placed(window), []);
});

test('a check that is paid for is waited for while the service or the network fails for a moment', async () => {
  services.passages = [];
  const task = { status: 200, body: { task_id: 'a' } };
  const done = { status: 200, body: { stage: 'STAGE_SUCCESS', fraction_ai: 0.5 } };
  services.fail('pangram', task, { status: 503 }, 'log-in page', { status: 429 }, done);
  const answer = await runDetector('pangram', settingsOf('pangram'), 'The tide was out.');
  assert.equal(answer.ok && answer.summary.aiPercent, 50);
  services.fail('pangram', task, { status: 401 });
  assert.equal((await runDetector('pangram', settingsOf('pangram'), 'The tide was out.')).ok, false);
  assert.deepEqual(
    services.requests.map(({ method }) => method),
    ['POST', 'GET', 'GET', 'GET', 'GET', 'POST', 'GET'],
  );
});

test('settings are tried out before they are saved, and one sign-in serves many checks', async () => {
  const info = async (id: DetectorId, settings = settingsOf(id)) => {
    const answer = await testDetector(id, settings);
    return answer.ok ? (answer.warning ?? answer.info ?? '') : answer.error.message;
  };
  assert.deepEqual(await Promise.all([info('pangram'), info('originality'), info('gptzero')]), [
    '',
    '1180 credits available',
    'Key accepted (a few words of credit were used)',
  ]);
  const other = { apiKey: keyOf('copyleaks'), email: 'other@example.org' };
  assert.deepEqual(
    [await info('copyleaks', other), await info('copyleaks', other)],
    Array(2).fill('Signed in to Copyleaks'),
  );
  assert.equal(services.requests.filter(({ service }) => service === 'copyleaks-login').length, 1);
  assert.match(await info('copyleaks', { apiKey: 'a-wrong-key-0123', email: 'a@b.c' }), /rejected the email address/);
  assert.match(await info('copyleaks', { apiKey: 'a-key', email: '' }), /^Enter both/);
  services.fail('pangram', { status: 402 }, { status: 401 }, 'log-in page');
  assert.match(await info('pangram'), /no credits left/);
  assert.match(await info('pangram'), /rejected the API key/);
  assert.match(await info('pangram'), /log-in page/);
});

test('a refusal says what it means, also one that comes with status 200', async () => {
  const check = async (id: DetectorId) => {
    const answer = await runDetector(id, settingsOf(id), 'Too short.');
    return answer.ok ? 'ok' : `${answer.error.kind}: ${answer.error.message}`;
  };
  const noCredit = { success: false, message: 'You do not have enough credits.' };
  services.fail('originality', { status: 200, body: noCredit }, { status: 200, body: {} });
  assert.match(await check('originality'), /^quota: .*enough credits/);
  assert.match(await check('originality'), /^empty: /);
  assert.match(await check('copyleaks'), /^bad_request: .*too short.* try a longer selection/);
  services.fail(
    'pangram',
    { status: 200, body: { task_id: 'a' } },
    { status: 200, body: { stage: 'STAGE_FAILED', headline: 'No such language' } },
  );
  assert.match(await check('pangram'), /^unknown: .*No such language/);
});
