import assert from 'node:assert/strict';
import { test } from 'node:test';
import { joinHalves, joinPdfParts, pdfTokenEstimate } from '../../../src/shared/import/pdfConversion.ts';

test('replies become one text, with each paragraph whole that a page or a part had cut', () => {
  const cases: [replies: string[], joined: string][] = [
    [['He saw the old\n[continues]', '[continued]\nman walked.'], 'He saw the old man walked.'],
    [['It was extraordi-\n[continues]', 'nary.'], 'It was extraordinary.'],
    [['One\n[continues]', '', 'two'], 'One\n\ntwo'],
    [['One\n[continues]', '[continues]', 'two'], 'One two'],
    [['One\n[continues]', '# Chapter 2'], 'One\n\n# Chapter 2'],
    [['```markdown\n# One\n\nText\n```', '\uFEFFTwo\n\n\n\nThree'], '# One\n\nText\n\nTwo\n\nThree'],
    [['[Continued]\nOne'], 'One'],
  ];
  for (const [replies, joined] of cases) assert.equal(joinPdfParts(replies), `${joined}\n`);
});

test('a part that was read in halves still goes on from the one before and into the next', () => {
  const half = joinHalves('[continued]\nhalf of it\n[continues]', 'is mid-\n[continues]');
  assert.equal(joinPdfParts(['The first\n[continues]', half, 'way.']), 'The first half of it is midway.\n');
});

test('an estimate is rounded to what can be promised', () => {
  assert.equal(pdfTokenEstimate(1), 'about 2,000 to 3,000 tokens sent and 400 to 1,000 tokens back');
  assert.equal(pdfTokenEstimate(118), 'about 240,000 to 350,000 tokens sent and 50,000 to 80,000 tokens back');
});
