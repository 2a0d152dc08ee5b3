import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  incrementPcn,
  issuePcn,
  nextPcn,
  type PcnDetails,
  parsePcn,
  pcnAfterIssue,
  pcnForFileName,
  pcnLastInvalid,
  previewPcn,
} from '../../../src/shared/book/pcn.ts';

const october6 = new Date(2026, 9, 6);

test('the date form goes on from the last number of the same day', () => {
  const cases: [last: string, next: string][] = [
    ['', '26J06A'],
    ['26J05C', '26J06A'],
    [' 26j06a ', '26J06B'],
    ['26J06Y', '26J06Z'],
    ['26J06Z', '26J06Z.1'],
    ['26J06Z.0', '26J06Z.1'],
    ['26J06Z.9', '26J06Z.10'],
    ['26J06A.1', '26J06A'],
  ];
  for (const [last, next] of cases) assert.equal(nextPcn(last, october6), next, last);
  assert.deepEqual(parsePcn('26B30A'), { prefix: '26B30', serial: 0 });
  for (const text of ['26J00A', '26M06A', '26J32A', '26J06', null]) assert.equal(parsePcn(text), null);
});

test('the counter form pads to its width and never cuts', () => {
  const cases: [PcnDetails, unknown, string][] = [
    [{ pcnPrefix: 'ABC-', pcnPad: 4 }, 7, 'ABC-0007'],
    [{ pcnPrefix: 'ABC-', pcnPad: 0 }, 7, 'ABC-7'],
    [{ pcnPad: 2 }, '1234', '1234'],
    [{}, 'x', '0000'],
    [{ pcnPad: 99 }, -1, '000000000000'],
  ];
  for (const [m, value, pcn] of cases) assert.equal(incrementPcn(m, value), pcn);
});

test('an unchanged book keeps its number, whatever the format of the export', () => {
  let m: PcnDetails = { pcnMode: 'increment', pcnReuse: true, pcnPrefix: 'N', pcnPad: 1, pcnNext: 7 };
  const exportBook = (hash: string): string => {
    const issue = issuePcn(m, hash, october6);
    m = { ...m, ...pcnAfterIssue(m, issue, hash) };
    return `${issue.pcn}${issue.reused ? ' again' : ''}`;
  };
  assert.deepEqual(['one', 'one', 'two', '', ''].map(exportBook), ['N7', 'N7 again', 'N8', 'N9', 'N10']);
  assert.equal(m.pcnNext, 11);

  assert.deepEqual(issuePcn({ pcnMode: 'fixed', pcnFixed: ' X ' }, 'one'), { pcn: 'X', reused: true, mode: 'fixed' });
  assert.deepEqual(issuePcn({ pcnMode: 'odd' }, '', october6), { pcn: '26J06A', reused: false, mode: 'date' });
  assert.deepEqual(pcnAfterIssue({}, { pcn: '26J06A', reused: false, mode: 'date' }, ''), {
    pcnLast: '26J06A',
    pcnHash: '',
  });
});

test('numbers are safe in file names', () => {
  assert.equal(pcnForFileName(' a/b:c*  d\n. . '), 'a-b-c- d-');
  assert.equal(pcnForFileName('...'), '');
});

test('the form of book details is checked and previewed', () => {
  const form = { pcnEnabled: true, pcnMode: 'date', pcnLast: '26J06A.1' };
  assert.ok(pcnLastInvalid(form));
  for (const change of [{ pcnEnabled: false }, { pcnMode: 'fixed' }, { pcnLast: ' ' }, { pcnLast: '26j06a' }]) {
    assert.ok(!pcnLastInvalid({ ...form, ...change }));
  }
  const exported = { pcn: 'OLD', pcnReused: true, pcnMode: 'increment' };
  const counter = { pcnMode: 'increment', pcnPad: 2, pcnNext: 3 };
  assert.equal(previewPcn({ ...counter, pcnReuse: true }, exported), 'OLD');
  assert.equal(previewPcn(counter, exported), '03');
  assert.equal(previewPcn({ pcnMode: 'fixed', pcnFixed: ' X ' }, exported), 'X');
  assert.equal(previewPcn({ pcnMode: 'date', pcnReuse: true, pcnLast: '' }, exported), nextPcn(''));
});
