import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cleanPassages } from '../../../src/shared/book/aiChecks.ts';

test('passages are stored only when they can be found again, and without what is missing', () => {
  const lost = [null, 'text', {}, { quote: '  ' }, { quote: 'x'.repeat(100_001) }];
  const given = { quote: 'The sea.', label: 7, score: Number.NaN, confidence: 0.5, humanized: 'yes', detector: {} };
  assert.deepEqual(cleanPassages([...lost, given]), [
    { quote: 'The sea.', prefix: '', suffix: '', label: '', confidence: '0.5', humanized: true, detector: '' },
  ]);
  assert.deepEqual(cleanPassages({ quote: 'no list' }), []);
});
