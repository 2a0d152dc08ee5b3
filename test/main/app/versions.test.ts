import assert from 'node:assert/strict';
import { test } from 'node:test';
import { noteVersionAtStartup } from '../../../src/main/app/whatsNew.ts';
import { verGt } from '../../../src/shared/versions.ts';
import { newProgram } from '../program.ts';

test('versions are compared by their first three numbers', () => {
  const cases: [string, string, boolean][] = [
    ['1.14.10', '1.14.9', true],
    ['1.15', '1.15.0', false],
    ['2.0.0-beta', '2.0.0', false],
    ['1.2.3.4', '1.2.3', false],
    ['1.9.0', '1.10.0', false],
  ];
  for (const [a, b, expected] of cases) assert.equal(verGt(a, b), expected, `${a} > ${b}`);
});

test('an update is told until the writer has seen it; a first run is no update', async (t) => {
  const program = await newProgram(t); // version 1.2.3
  const { updates } = program.settings;
  const told = () => program.whatsNew?.from;
  const noted = (lastRunVersion: string, firstRun: string) => {
    program.whatsNew = null;
    Object.assign(updates, { lastRunVersion, firstRun });
    noteVersionAtStartup(program);
    return [told(), updates.lastRunVersion];
  };
  assert.deepEqual(noted('', ''), [undefined, '1.2.3']);
  assert.deepEqual(noted('1.3.0', ''), [undefined, '1.2.3']);
  assert.deepEqual(noted('', '2026-01-01T00:00:00.000Z'), ['', '']);
  assert.deepEqual(noted('1.2.0', ''), ['1.2.0', '1.2.0']);
  await program.ask('app:whatsNew:ack');
  assert.deepEqual([await program.ask('app:whatsNew'), updates.lastRunVersion], [{ ok: true, data: null }, '1.2.3']);
});
