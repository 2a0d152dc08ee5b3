import assert from 'node:assert/strict';
import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { type Failure, type Fault, startGoogle } from '../../cloud/google.ts';
import { type Computer, computer, PASSWORD, settle, using } from './computers.ts';

// Each request of a first sync, a join and a sync of changes on both sides fails, in each way.
// `FAULTS=1` tries them all, `FAULTS=800-1100` those with these numbers.

const WAYS: Failure[] = [
  'cut before',
  'cut after',
  'cut halfway',
  'error after',
  'silent after',
  'unauthorized',
  'forbidden',
  'drive full',
  'too many requests',
  'unavailable',
  'wrong bytes',
  'other page',
  'late list',
  'other order',
];

const chapter = (id: string) => ({ type: 'chapter', id, title: `Chapter ${id}`, file: `chapters/${id}.md` });
const record = (id: string, title: string, ...chapters: string[]) => ({ id, title, body: chapters.map(chapter) });
const SHELF = {
  'Tide/book.json': record('b000000001', 'Tide', 'one', 'two', 'three'),
  'Tide/chapters/one.md': 'Text one begins.\n',
  'Tide/chapters/two.md': 'Text two begins.\n',
  'Tide/chapters/three.md': 'Text three begins.\n',
  'Tide/images/map.png': 'A map',
  'Ebb/book.json': record('b000000002', 'Ebb', 'four'),
  'Ebb/chapters/four.md': 'Text four begins.\n',
  '_Series/Sea/series.json': { id: 's000000001', name: 'Sea', books: [{ id: 'b000000001', title: 'Tide' }] },
  '_Series/Sea/characters/ann.md': '---\nname: Ann\n---\n\nAnn is tall.\n',
};

/** Every text that the two writers leave, by a sentence that is in no other. */
const TEXTS = [
  'Text one, of the desk',
  'Text one, of the lap',
  'Text two, of the lap',
  'Text three begins',
  'Text four, of the desk',
  'Text five, of the desk',
  'Text six, of the lap',
  'Ann is tall',
];

async function run(t: TestContext, fault?: Fault): Promise<number> {
  await using google = await startGoogle();
  const deps = { ...using(google), timeoutMs: 2000 };
  const desk = await computer(t, 'desk', deps, SHELF);
  const lap = await computer(t, 'lap', deps);
  if (fault) await google.fail(fault);
  for (const one of [desk, lap]) await enter(one);
  await settle(desk, lap);

  await desk.put({
    'Tide/book.json': record('b000000001', 'Tide', 'one', 'two', 'three', 'five'),
    'Tide/chapters/one.md': 'Text one, of the desk.\n',
    'Tide/chapters/five.md': 'Text five, of the desk.\n',
    'Ebb/chapters/four.md': 'Text four, of the desk.\n',
  });
  await rm(desk.at('Tide/images/map.png'));
  await lap.put({
    'Tide/chapters/one.md': 'Text one, of the lap.\n',
    'Tide/chapters/two.md': 'Text two, of the lap.\n',
    'Flow/book.json': record('b000000003', 'Flow', 'six'),
    'Flow/chapters/six.md': 'Text six, of the lap.\n',
  });
  await Promise.all([desk.cloud.sync(), lap.cloud.sync()]);
  await settle(desk, lap);
  await google.mend();
  await settle(desk, lap);

  const [here, there] = [await desk.shelf(), await lap.shelf()];
  const waiting = [...(await desk.cloud.conflicts()), ...(await lap.cloud.conflicts())];
  const isWaiting = (path: string) =>
    waiting.some(({ chapterTitle }) => path.endsWith(`chapters/${chapterTitle.split(' ').at(-1)}.md`));
  const settled = (shelf: Record<string, string>) =>
    Object.fromEntries(Object.entries(shelf).filter(([path]) => !isWaiting(path)));
  const what = JSON.stringify(fault);
  assert.deepEqual(settled(here), settled(there), what);
  const kept = [await everything(desk), await everything(lap), JSON.stringify(waiting)].join();
  for (const text of TEXTS) assert.ok(kept.includes(text), `${text} is lost (${what})`);
  return (await google.seen()).length;
}

/** Sets cloud sync up as the window does, and tries again when that fails. */
async function enter({ cloud }: Computer): Promise<void> {
  for (let attempt = 1; !cloud.status().enabled; attempt++)
    try {
      const { existing } = await cloud.signIn();
      if (existing) await cloud.join({ password: PASSWORD, remember: true });
      else await cloud.create({ password: PASSWORD, remember: true });
    } catch (error) {
      if (attempt > 5) throw error; // one fault befalls up to five requests
    }
  await cloud.begin();
}

/** Every text on a computer's bookshelf, copies included. */
async function everything({ root }: Computer): Promise<string> {
  const entries = await readdir(root, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  return (await Promise.all(files.map((file) => readFile(file, 'utf8')))).join();
}

test('whatever request fails, in whatever way: both shelves end up equal, and no text is lost', async (t) => {
  const count = await run(t);
  // A request alone fails, or with it those that repeat it.
  const all = WAYS.flatMap((how) =>
    Array.from({ length: count }, (_, after): Fault => ({ how, after, times: after % 2 ? 1 : 5 })),
  );
  const [from = 0, to = all.length] = process.env.FAULTS?.match(/\d+(?=-)|(?<=-)\d+/g)?.map(Number) ?? [];
  const chosen = process.env.FAULTS ? all.slice(from, to) : all.filter(() => Math.random() < 12 / all.length);
  const left = chosen.values();
  const failures: string[] = [];
  const worker = async () => {
    for (const fault of left)
      await run(t, fault).catch((error) => failures.push(`${JSON.stringify(fault)}: ${error.stack}`));
  };
  await Promise.all(Array.from({ length: 4 }, worker));
  assert.equal(failures.length, 0, failures.join('\n\n'));
});
