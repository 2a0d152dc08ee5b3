import assert from 'node:assert/strict';
import { test } from 'node:test';
import { computer, settle, together } from './computers.ts';
import { driveFolder } from './driveFolder.ts';

const chapter = (id: string, title = id) => ({ type: 'chapter', id, title, file: `chapters/${id}.md` });
const tide = {
  'Tide/book.json': { id: 'b000000001', title: 'Tide', body: [chapter('one'), chapter('two')] },
  'Tide/chapters/one.md': 'The sea.\n',
  'Tide/chapters/two.md': 'The shore.\n',
  'Tide/images/map.png': Buffer.from([1, 2, 3]),
};

test('a bookshelf comes to another computer, and changes of both meet', async (t) => {
  const drive = driveFolder();
  const desk = await computer(t, 'desk', drive, tide);
  const lap = await computer(t, 'lap', drive);
  await together(desk, lap);
  assert.equal(lap.cloud.status().error, '');
  assert.deepEqual(await lap.shelf(), await desk.shelf());
  await desk.put({ 'Tide/chapters/one.md': 'The wide sea.\n' });
  await lap.put({ 'Tide/chapters/two.md': 'The wide shore.\n' });
  await settle(desk, lap);
  assert.deepEqual(await lap.shelf(), await desk.shelf());
  assert.match((await desk.shelf())['Tide/chapters/two.md']!, /wide/);
});
