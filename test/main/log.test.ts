import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LibraryError } from '../../src/main/libraryError.ts';
import { logFailure } from '../../src/main/log.ts';

test('a failure that comes again and again is noted once, until another one comes', (t) => {
  const { mock } = t.mock.method(console, 'error', () => {});
  const gone = new LibraryError('NOT_FOUND', 'That chapter no longer exists in this book.');
  const full = new LibraryError('DISK_FULL', 'The disk is full.');
  for (const error of [gone, gone, full, full, gone]) logFailure('chapter:write', error);
  logFailure('chapter:read', gone);
  assert.deepEqual(
    mock.calls.map(({ arguments: [where, code] }) => `${where} ${code}`),
    ['[chapter:write] NOT_FOUND', '[chapter:write] DISK_FULL', '[chapter:write] NOT_FOUND', '[chapter:read] NOT_FOUND'],
  );
});
