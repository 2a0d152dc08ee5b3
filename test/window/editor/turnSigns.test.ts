import assert from 'node:assert/strict';
import { test } from 'node:test';
import { turnSigns } from '../../../src/window/editor/text/turnSigns.ts';

test('titles and captions turn quotes, dashes and ellipses as the text does', () => {
  for (const [typed, stands] of [
    [`It's late -- too late`, 'It’s late — too late'],
    [`"Stay," he said...`, '“Stay,” he said…'],
    [`'Tis 5-10 p.m.`, '‘Tis 5-10 p.m.'],
    [`🌊 So--"Go"`, '🌊 So—“Go”'],
  ] as const)
    assert.equal(
      [...typed].reduce((line, sign) => turnSigns(line + sign), ''),
      stands,
    );
});
