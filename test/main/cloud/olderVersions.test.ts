import assert from 'node:assert/strict';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, type TestContext, test } from 'node:test';
import { cloudName, type FileKeys, fileKeys, seal, sha256, unseal } from '../../../src/main/cloud/crypto/index.ts';
import { startGoogle } from '../../cloud/google.ts';
import { type Computer, computer, driveOf, ONE, settle, TIDE, together, using } from './computers.ts';

const google = await startGoogle();
after(() => google[Symbol.asyncDispose]());

const TWO = 'Tide/chapters/two.md';
const ENTRY = '_Series/Sea/characters/mia.md';
const chapter = (id: string) => ({ type: 'chapter', id, title: `Part ${id}`, file: `chapters/${id}.md` });
const bookOf = (...ids: string[]) => ({ ...TIDE['Tide/book.json'], body: ids.map(chapter), modified: new Date() });

/** Two computers that have synced a book of two chapters, its series and two fonts for a while. */
async function twoComputers(t: TestContext) {
  const desk = await computer(t, 'desk', using(google), {
    'Tide/book.json': bookOf('one', 'two'),
    [ONE]: 'The sea.\n',
    [TWO]: 'The shore.\n',
    '_Series/Sea/series.json': { id: 's000000001', name: 'Sea', books: [] },
    [ENTRY]: '# Mia\n',
  });
  const lap = await computer(t, 'lap', using(google));
  desk.settings.customFonts = ['bask-1', 'caslon-2'].map((name) => ({
    id: `custom:${name}`,
    label: name,
    files: { R: { file: `${name}/regular.ttf`, postscript: '' } },
  }));
  for (const { label } of desk.settings.customFonts) {
    await mkdir(join(desk.base, 'fonts', label), { recursive: true });
    await writeFile(join(desk.base, 'fonts', label, 'regular.ttf'), `The font ${label}`);
  }
  await together(desk, lap);
  await desk.put({ [ONE]: 'The wide sea.\n' });
  await settle(desk, lap);
  await lap.put({ [ONE]: 'The wide, wide sea.\n' });
  await settle(lap, desk);
  t.after(() => desk.cloud.deleteCloudCopy());
  return { desk, lap };
}

// biome-ignore lint/suspicious/noExplicitAny: what another version wrote
type Json = Record<string, any>;
const only = (record: Json, ...fields: string[]) =>
  Object.fromEntries(fields.filter((field) => field in record).map((field) => [field, record[field]]));

/** An older version at work in the cloud library: it writes records with fewer fields, and does not count. */
async function olderVersion(computer: Computer) {
  const drive = await driveOf(google, computer);
  const dataKey = Buffer.from(computer.settings.cloud.dataKey, 'base64').toString();
  const keys: FileKeys = fileKeys(Buffer.from(dataKey, 'base64'));
  return {
    /** Writes each record anew, once `change` has been made in it. */
    async write(change: (record: Json) => Json | Promise<Json> = (record) => record) {
      for (const { id, name } of await drive.list()) {
        if (!/^[bsf]_/.test(name)) continue;
        const before: Json = JSON.parse(unseal(keys, await drive.download(id), name).toString());
        const record = only(
          await change({ ...before, updated: new Date(), device: 'old', deviceId: 'old-id' }),
          ...['v', 'bookId', 'seriesId', 'title', 'location', 'name', 'books', 'files', 'fonts', 'updated', 'device'],
          ...['deviceId', 'deleted', 'deletedAt'],
        );
        await drive.update(id, seal(keys, Buffer.from(JSON.stringify(record)), name));
      }
    },
    /** Sends a text up, and gives its entry in a record. */
    async send(text: string) {
      const h = sha256(Buffer.from(text));
      const name = cloudName(keys, 'o', h);
      await drive.create(name, seal(keys, Buffer.from(text), name), { t: 'o' });
      return { h, s: text.length, t: Date.now() };
    },
  };
}

/** Leaves of what a computer remembers what an older version does. */
async function makeStateOlder({ data }: Computer) {
  const folder = join(data, 'bookshelves/one');
  const file = join(folder, 'cloud-sync.json');
  const { seen: _, ...state }: Json = JSON.parse(await readFile(file, 'utf8'));
  const older = (folders: Json) =>
    Object.fromEntries(
      Object.entries<Json>(folders).map(([id, known]) => [
        id,
        only(known, 'base', 'title', 'location', 'name', 'books', 'recordVersion', 'folder'),
      ]),
    );
  const fonts = only(state.fonts, 'base');
  await writeFile(file, JSON.stringify({ ...state, books: older(state.books), series: older(state.series), fonts }));
  await rm(join(folder, 'cloud-sent.json'));
}

/** Both shelves hold these texts, nobody is asked, and nothing waits. */
async function assertTexts(computers: Computer[], texts: Record<string, string | undefined>) {
  for (const { name, cloud, shelf } of computers) {
    const { state, error, conflicts, pending } = cloud.status();
    assert.deepEqual([state, error, conflicts, pending], ['ok', '', 0, 0], name);
    const now = await shelf();
    assert.deepEqual(Object.fromEntries(Object.keys(texts).map((path) => [path, now[path]])), texts, name);
  }
}

test('a computer goes on from what an older version remembered, and what was removed elsewhere stays removed', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.restart(async () => {
    await (await olderVersion(desk)).write();
    await makeStateOlder(desk);
    await lap.put({ 'Tide/book.json': bookOf('one'), [ONE]: 'Changed on the laptop.\n' });
    for (const path of [TWO, ENTRY]) await rm(lap.at(path));
    lap.settings.customFonts = lap.settings.customFonts.filter(({ label }) => label !== 'bask-1');
    await lap.cloud.sync();
  });
  await settle(desk, lap);
  await assertTexts([desk, lap], { [ONE]: 'Changed on the laptop.\n', [TWO]: undefined, [ENTRY]: undefined });
  const fonts = [desk, lap].map(({ settings }) => settings.customFonts.map(({ label }) => label));
  assert.deepEqual(fonts, [['caslon-2'], ['caslon-2']]);

  await desk.put({ [ONE]: 'Changed on the desk.\n' });
  await settle(desk, lap);
  await assertTexts([desk, lap], { [ONE]: 'Changed on the desk.\n' });
});

test('what an older version changes, removes and deletes elsewhere is no question, and does not come back', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const older = await olderVersion(desk);
  const inBook = (change: (files: Json) => Promise<Json>) =>
    older.write(async (record) => (record.bookId ? { ...record, files: await change(record.files) } : record));

  await inBook(async (files) => ({ ...files, 'chapters/one.md': await older.send('Written by an older version.\n') }));
  await settle(desk);
  // Who has seen that goes on from it, before the others have.
  await desk.put({ [TWO]: 'The wide shore.\n' });
  await settle(desk, lap);
  await assertTexts([desk, lap], { [ONE]: 'Written by an older version.\n', [TWO]: 'The wide shore.\n' });

  await inBook(async ({ 'chapters/two.md': _, ...files }) => ({
    ...files,
    'book.json': await older.send(JSON.stringify(bookOf('one'))),
  }));
  await settle(desk, lap);
  await assertTexts([desk, lap], { [ONE]: 'Written by an older version.\n', [TWO]: undefined });

  for (const kind of ['fonts', 'bookId', 'seriesId']) {
    const removed = kind === 'fonts' ? { fonts: [] } : { files: undefined, deleted: true, deletedAt: new Date() };
    await older.write((record) => (record[kind] ? { ...record, ...removed } : record));
    await settle(desk, lap);
  }
  await assertTexts([desk, lap], { [ONE]: undefined, [ENTRY]: undefined });
  for (const { settings } of [desk, lap]) assert.deepEqual(settings.customFonts, []);
});
