import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { AGENTS_TEXT, beginShelf, CLAUDE_TEXT, ensure, README_TEXT } from '../../src/main/agentGuide.ts';
import { Library } from '../../src/main/library/index.ts';
import { copiesIn } from './library/shelf.ts';

let folder: string;
before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'guides-'));
});
after(() => rm(folder, { recursive: true }));

test('a bookshelf gets its guides, and keeps those that someone edited', async () => {
  const root = join(folder, 'new', 'shelf');
  const guide = (name: string) => readFile(join(root, name), 'utf8');
  const prepare = () => ensure(new Library({ getRoot: () => root }));
  await assert.rejects(prepare(), { code: 'SHELF_MISSING' });
  await beginShelf(root);
  assert.deepEqual(
    [await guide('README.md'), await guide('AGENTS.md'), await guide('CLAUDE.md')],
    [README_TEXT, AGENTS_TEXT, CLAUDE_TEXT],
  );

  await writeFile(join(root, 'AGENTS.md'), 'My own rules.');
  await writeFile(join(root, 'README.md'), 'This folder is managed by **Tallowmark**. Ada’s books come first.');
  await rm(join(root, 'CLAUDE.md'));
  await mkdir(join(root, 'CLAUDE.md'));
  await prepare();
  assert.equal(await guide('AGENTS.md'), 'My own rules.');
  assert.equal(await guide('README.md'), README_TEXT);
  const [kept] = await copiesIn(root);
  assert.match(await guide(`.versions/${kept}`), /Ada’s books come first/);
  assert.ok((await stat(join(root, 'CLAUDE.md'))).isDirectory());
});
