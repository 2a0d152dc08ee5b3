import assert from 'node:assert/strict';
import { test } from 'node:test';
import { docPage, docTextWidth, twips } from '../../../src/shared/book/docPages.ts';

test('document pages keep their exact metric sizes', () => {
  assert.deepEqual(
    ['a4', 'b5', 'a5', 'napkin'].map((id) => docTextWidth(docPage(id))),
    [6.268, 5.179, 4.327, 6.5],
  );
  assert.deepEqual([twips(docPage('a4').w), twips(docPage('a4').h)], [11906, 16838]);
});
