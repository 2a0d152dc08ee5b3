import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mergeManifest } from '../../../src/shared/book/merge/index.ts';
import {
  allChapters,
  allParts,
  insertItem,
  moveItem,
  moveToContainer,
  removeItem,
  updateItem,
} from '../../../src/shared/book/structure/index.ts';
import type { Structure } from '../../../src/shared/book/types.ts';
import { randomFrom } from './markdown/roundTrip.ts';
import { chapter, drawn, tree } from './trees.ts';

const random = randomFrom(2026);
const oneOf = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)] as Item;
const idsOf = (m: Structure): string[] =>
  [...allChapters(m).map((place) => place.chapter), ...allParts(m)].map(({ id }) => id);

let made = 0;
/** Up to four edits as a writer makes them. */
function edited(m: Structure): Structure {
  let result = m;
  for (let left = oneOf([0, 1, 2, 3, 4]); left > 0; left--) {
    const [id = '', anchorId] = [oneOf(idsOf(result)), oneOf(idsOf(result))];
    const edits = [
      () => moveItem(result, id, oneOf(['up', 'down'])),
      () => moveToContainer(result, id, oneOf(['front', 'body', 'back']), oneOf([undefined, ...allParts(result)])?.id),
      () => insertItem(result, chapter(`new${++made}`), { anchorId, where: oneOf(['before', 'after', 'into']) }),
      () => insertItem(result, tree(`| New${++made}() |`).body[0]!, { anchorId }),
      () => removeItem(result, id, oneOf([true, false])).manifest,
      () => updateItem(result, id, { title: `title${++made}` }),
    ];
    result = oneOf(edits)();
  }
  return result;
}

test('whatever two computers do to one book, a merge loses nothing new and doubles nothing', () => {
  const base = tree('i | a P(b c) d Q(e) | z');
  const dated = (m: Structure, modified: string) => ({ ...m, modified });
  for (let round = 0; round < 3000; round++) {
    const [local, remote] = [edited(base), edited(base)];
    const merged = mergeManifest(dated(base, '2026'), dated(local, '2027'), dated(remote, oneOf(['2026', '2028'])));
    const [was, here, there, ids] = [base, local, remote, merged].map((m) => new Set(idsOf(m))) as Set<string>[];
    const expected = [...(here ?? []), ...(there ?? [])].filter(
      (id) => !was?.has(id) || (here?.has(id) && there?.has(id)),
    );
    const story = [base, local, remote, merged].map(drawn).join('\n');
    assert.equal(ids?.size, idsOf(merged).length, `doubled:\n${story}`);
    assert.deepEqual(
      expected.filter((id) => !ids?.has(id)),
      [],
      `lost:\n${story}`,
    );
    assert.equal(drawn(mergeManifest(dated(base, '2026'), dated(local, '2027'), dated(base, '2026'))), drawn(local));
  }
});
