import assert from 'node:assert/strict';
import { chmod, lstat, mkdir, readdir, readFile, rm, symlink, utimes, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import type { Manifest } from '../../../src/shared/book/types.ts';
import type { ExportFormat, ExportPictures, ExportRequest, ExportResult } from '../../../src/shared/export/types.ts';
import type { DialogRequest } from '../../../src/shell/dialogs.ts';
import { CHAPTERS, PROOF_ID, PROOF_TITLE, proofBook } from '../../fixtures/proofBook.ts';
import { putFiles, snapshot } from '../library/shelf.ts';
import { newProgram } from '../program.ts';
import { unzipped } from './unzipped.ts';

/** A program with the proof book, a folder to export to, and a writer who answers each file dialog. */
async function exporting(t: Parameters<typeof newProgram>[0], details: Partial<Manifest> = {}) {
  const program = await newProgram(t);
  await putFiles(program.settings.libraryPath, await proofBook(details));
  const folder = join(program.settings.libraryPath, '../Out');
  await mkdir(folder);
  const asked: DialogRequest[] = [];
  const answers: (string | undefined)[] = [];
  program.desktop.showDialog = async (request) => {
    asked.push(request);
    const name = answers.shift();
    return name ? [resolve(folder, name)] : [];
  };
  return {
    program,
    folder,
    asked,
    answers,
    files: () => readdir(folder, { recursive: true }),
    record: async () => (await program.library.getBook(PROOF_ID)).manifest,
    run: (format: ExportFormat, request: Partial<ExportRequest> = {}) =>
      program.ask('export:run', PROOF_ID, format, { buildToken: '', ...request }),
  };
}

const NUMBERED: Partial<Manifest> = { pcnMode: 'increment', pcnNext: 7, pcnPad: 3, pcnPrefix: 'HB-' };

test('an export asks for a file, writes it, and takes down its number and the writer’s choices', async (t) => {
  const { program, folder, asked, answers, files, run, record } = await exporting(t, NUMBERED);
  answers.push('Proof.txt');
  const reply = await run('txt', { sceneBreaks: 'escaped', banner: false, backupDate: '2026-12-24', docPage: 'a4' });
  assert.ok(reply.ok, JSON.stringify(reply));
  assert.deepEqual(reply.data, {
    ...{ file: join(folder, 'Proof.txt'), pcn: 'HB-007', pcnReused: false, indexWanted: false, indexMissing: false },
    missingImages: ['images/nowhere.png'],
  });
  const { title, at = '', types } = asked[0]!;
  assert.equal(title, `Export "${PROOF_TITLE}"`);
  assert.match(at, /Harbour #2-HB-007 \(backup 2026-12-24\)\.txt$/);
  assert.deepEqual(types, [{ name: 'Plain text', extensions: ['txt'] }]);
  const text = await readFile(join(folder, 'Proof.txt'), 'utf8');
  assert.ok(text.includes('Publisher Control Number: HB-007') && !text.includes('Built with'));
  assert.deepEqual(await files(), ['Proof.txt']);

  const { pcnHistory, pcnNext } = await record();
  assert.deepEqual(
    [pcnHistory.map(({ pcn, format, file }) => [pcn, format, file]), pcnNext],
    [[['HB-007', 'txt', 'Proof.txt']], 8],
  );
  const { lastExportDir, lastExportFormat, exportSceneBreaks, exportBanner, exportDocPage } = program.settings;
  assert.deepEqual(
    [lastExportDir, lastExportFormat, exportSceneBreaks, exportBanner, exportDocPage],
    [folder, 'txt', 'escaped', false, 'letter'],
  );
});

test('an export tells how many notes and citations of the text are left out while they are off', async (t) => {
  const { program, answers, run } = await exporting(t, { references: {} as Manifest['references'] });
  await putFiles(program.settings.libraryPath, {
    [`${PROOF_TITLE}/chapters/${CHAPTERS.lists}.md`]: 'A[^1] b [@sea].\n\n[^1]: See [@salt].',
  });
  const leftOut = async (references: object) => {
    const { manifest } = await program.library.getBook(PROOF_ID);
    await program.library.updateMeta(PROOF_ID, { references: { ...(manifest.references as object), ...references } });
    answers.push('Proof.txt');
    return ((await run('txt')) as { data: ExportResult }).data.leftOut;
  };
  const off = (await leftOut({ notes: false, citations: false }))!;
  const notesOn = (await leftOut({ notes: true }))!;
  assert.ok(off.notes > 0 && off.citations > 0);
  assert.deepEqual([notesOn.notes, notesOn.citations > off.citations], [0, true], 'a note’s own citations count, too');
  assert.equal(await leftOut({ citations: true }), undefined);
});

test('after each format the writer is told of citations whose sources are missing', async (t) => {
  const { program, answers, run } = await exporting(t);
  answers.push('Proof.pdf');
  assert.ok(!('missingSources' in ((await run('pdf')) as { data: ExportResult }).data));
  await putFiles(program.settings.libraryPath, {
    [`${PROOF_TITLE}/chapters/${CHAPTERS.lists}.md`]: 'A flood [@kerr1960].',
  });
  for (const format of ['docx', 'odt', 'md', 'txt', 'pdf', 'epub'] as const) {
    answers.push(`Proof.${format}`);
    const reply = (await run(format)) as { data: ExportResult };
    assert.deepEqual(reply.data.missingSources, ['kerr1960'], format);
  }
});

test('a fixed number counts as that of the last export only once there was one', async (t) => {
  const { answers, run } = await exporting(t, { pcnMode: 'fixed', pcnFixed: 'HB-2' });
  answers.push('One.txt', 'Two.txt');
  const replies = [await run('txt'), await run('txt')];
  assert.deepEqual(
    replies.map((reply) => (reply as { data: ExportResult }).data.pcnReused),
    [false, true],
  );
});

test('what cannot be exported is refused before the writer is asked for a file', async (t) => {
  const { program, asked, run } = await exporting(t, { pcnMode: 'fixed', pcnFixed: '' });
  const refused = async (format: ExportFormat) => {
    const reply = await run(format);
    assert.ok(!reply.ok);
    return reply.error;
  };
  assert.equal((await refused('exe' as never)).message, 'Unknown export format');
  assert.equal((await refused('txt')).code, 'NO_PCN');
  await rm(join(program.settings.libraryPath, PROOF_TITLE, `chapters/${CHAPTERS.lists}.md`));
  const { code, message } = await refused('md');
  assert.equal(code, 'UNREAD');
  assert.match(message, /^Nothing was exported, because this chapter could not be read: Chapter 1: What to Take/);
  assert.equal(asked.length, 0);
});

test('an exported text becomes no chapter and no book, and replaces no chapter', async (t) => {
  const { program, answers, run } = await exporting(t);
  const bookshelf = program.settings.libraryPath;
  const flat = { id: 'f000000001', title: 'Flat', body: [{ type: 'chapter', id: 'c1', title: 'One', file: 'One.md' }] };
  await putFiles(bookshelf, { 'Flat/book.json': flat, 'Flat/One.md': 'Her only copy.', 'Out/a.txt': '' });
  await program.library.listBooks();
  const before = await snapshot(bookshelf);
  const refused = [`${PROOF_TITLE}/chapters/Proof.md`, 'Flat/One.md', 'Out/Proof.md'];
  for (const path of refused) {
    answers.push(join(bookshelf, path));
    const reply = await run('md');
    assert.ok(!reply.ok && reply.error.code === 'AMONG_CHAPTERS', path);
  }
  assert.deepEqual(await snapshot(bookshelf), before);
});

test('a cancelled or failed export leaves no file and takes down nothing', async (t) => {
  const { program, folder, answers, files, run, record } = await exporting(t, NUMBERED);
  assert.deepEqual(await run('md'), { ok: true, data: { canceled: true } });

  // Stopped at each of its stages, and once before it had begun.
  for (const stage of ['prepare', 'layout', 'render', 'save', null]) {
    const events: string[] = [];
    program.window!.send = (async (event: string, payload: { stage: string }) => {
      events.push(`${event} ${payload.stage}`);
      if (payload.stage === stage) await program.ask('export:cancel', PROOF_ID, `at ${stage}`);
    }) as never;
    if (!stage) await program.ask('export:cancel', PROOF_ID, `at ${stage}`);
    answers.push('Proof.pdf');
    const reply = await run('pdf', { buildToken: `at ${stage}` });
    // Once it is being saved, it is too late.
    if (stage !== 'save') assert.deepEqual(reply, { ok: true, data: { canceled: true } }, stage ?? 'before');
    else {
      assert.ok((reply as { data: ExportResult }).data.pages! > 10);
      await rm(join(folder, 'Proof.pdf'));
    }
    assert.ok(events.length > 0);
  }
  const refused: [ExportFormat, path: string, message: string][] = [
    ['txt', 'Gone/Proof.txt', 'Could not write "Proof.txt", because its folder no longer exists. Choose another one.'],
  ];
  if (process.platform === 'linux') {
    const held = 'Could not write "Proof.md". If it is open in another program, close it and try again.';
    refused.push(['md', '/sys/Proof.md', held]); // where not even the superuser can write
  }
  for (const [format, path, message] of refused) {
    answers.push(path);
    const reply = await run(format);
    assert.ok(!reply.ok);
    assert.deepEqual([reply.error.code, reply.error.message], ['IO', message]);
  }
  assert.deepEqual(await files(), []);
  assert.deepEqual((await record()).pcnHistory.length, 1);
});

test('a photograph that has arrived by half is named in every format, and left out', async (t) => {
  const { program, folder, run } = await exporting(t);
  const photo = join(program.settings.libraryPath, PROOF_TITLE, 'images/lamp.jpg');
  const whole = await readFile(photo);
  await writeFile(photo, whole.subarray(0, whole.length / 2));
  for (const format of ['epub', 'docx', 'pdf'] as const) {
    const reply = await run(format, { filePath: join(folder, `Proof.${format}`) });
    assert.deepEqual(reply.ok && (reply.data as ExportResult).missingImages, ['images/lamp.jpg', 'images/nowhere.png']);
  }
});

test('a second e-book has its pictures, too', async (t) => {
  const { folder, answers, run } = await exporting(t);
  answers.push('One.epub', 'Two.epub');
  for (const _ of answers.slice()) assert.ok((await run('epub')).ok);
  const pictures = async (name: string) =>
    [...(await unzipped([await readFile(join(folder, name))]))].filter(([path]) => /\.(?:png|jpg)$/.test(path));
  const first = await pictures('One.epub');
  assert.ok(first.length > 4);
  assert.deepEqual(await pictures('Two.epub'), first);
});

test('an export removes what is left of one that was cut off, and no other file', async (t) => {
  const { folder, answers, files, run } = await exporting(t);
  const others = ['Other.txt.12-3.tmp', 'Proof.txt.tmp'];
  const longAgo = new Date(Date.now() - 3_600_000);
  for (const name of ['Proof.txt.12-3.tmp', ...others]) {
    await writeFile(join(folder, name), 'half');
    await utimes(join(folder, name), longAgo, longAgo);
  }
  answers.push('Proof.txt');
  assert.ok((await run('txt')).ok);
  assert.deepEqual((await files()).sort(), [...others, 'Proof.txt'].sort());
});

test('an export goes where a link leads, and replaces no write-protected file', {
  skip: process.platform === 'win32',
}, async (t) => {
  const { folder, answers, run } = await exporting(t);
  await writeFile(join(folder, 'Shared.txt'), 'old');
  await symlink('Shared.txt', join(folder, 'Proof.txt'));
  answers.push('Proof.txt', 'Proof.txt');
  assert.ok((await run('txt')).ok);
  assert.ok((await lstat(join(folder, 'Proof.txt'))).isSymbolicLink());
  const exported = await readFile(join(folder, 'Shared.txt'), 'utf8');
  assert.ok(exported.includes(PROOF_TITLE));

  await chmod(join(folder, 'Shared.txt'), 0o444);
  const reply = await run('txt');
  assert.ok(!reply.ok);
  assert.equal(reply.error.message, '"Proof.txt" is write-protected, so it was not replaced. Choose another name.');
  assert.equal(await readFile(join(folder, 'Shared.txt'), 'utf8'), exported);
});

test('the pictures of a book are listed once, with what is known of them', async (t) => {
  const { program } = await exporting(t, { pictureDescriptions: { 'images/arrow.png': 'An arrow' } });
  const reply = await program.ask('export:pictures', PROOF_ID);
  assert.ok(reply.ok);
  const { pictures, descriptions } = reply.data as ExportPictures;
  assert.deepEqual(descriptions, { 'images/arrow.png': 'An arrow' });
  assert.deepEqual(
    pictures.map(({ src, caption, found, width }) => [src.slice(7), caption, found && width]),
    [
      ['chart.png', 'The *inner* harbour', 600],
      ['lamp.jpg', 'Its lamp', 300],
      ['arrow.png', '', 300],
      ['nowhere.png', 'Lost', false],
      ['maps/old chart #1.png', 'From the drawer', 300],
      ['phone.jpg', 'By telephone', 400],
    ],
  );
});

test('no export tells where a photo was taken, and all else of it goes along', async (t) => {
  const { program, folder, answers, run } = await exporting(t, { cover: 'images/home.jpg' });
  const photo = (exif: object, background: string) =>
    sharp({ create: { width: 600, height: 400, channels: 3, background } })
      .withExif(exif)
      .jpeg()
      .toBuffer();
  const IFD0 = { Make: 'Phone' };
  const [home, garden] = await Promise.all([
    photo({ IFD0, IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '51/1 30/1 12345/1013' } }, '#468'),
    photo({ IFD0, IFD3: { GPSVersionID: '2 3 0 0' } }, '#684'),
  ]);
  const seconds = Buffer.from(Uint32Array.of(12345, 1013).buffer);
  assert.ok(home.includes(seconds));
  await putFiles(join(program.settings.libraryPath, PROOF_TITLE), {
    'images/home.jpg': home,
    'images/garden.jpg': garden,
    [`chapters/${CHAPTERS.lists}.md`]: '![](images/home.jpg)\n\n![](images/garden.jpg)\n',
  });
  for (const format of ['docx', 'odt', 'md', 'epub', 'pdf'] as const) {
    answers.push(`${format}/Proof.${format}`);
    await mkdir(join(folder, format));
    const reply = await run(format);
    assert.ok(reply.ok, JSON.stringify(reply));
    const written = await readdir(join(folder, format), { recursive: true, withFileTypes: true });
    const files = written.filter((entry) => entry.isFile()).map(({ parentPath, name }) => join(parentPath, name));
    const contents = await Promise.all(files.map((file) => readFile(file)));
    const isPacked = format !== 'md' && format !== 'pdf';
    const parts = isPacked ? [...(await unzipped(contents)).values()] : contents;
    const has = (bytes: Buffer | string) => parts.some((part) => part.includes(bytes));
    assert.deepEqual([has(seconds), has('Phone'), has(garden)], [false, true, true], format);
  }
});
