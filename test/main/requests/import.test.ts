import assert from 'node:assert/strict';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import sharp from 'sharp';
import { allChapters } from '../../../src/shared/book/structure/index.ts';
import type { ImportAnalysis, ImportRequest } from '../../../src/shared/import/types.ts';
import { docx } from '../import/packed.ts';
import { putFiles, snapshot } from '../library/shelf.ts';
import { newProgram, type TestProgram } from '../program.ts';

const picture = (format: 'png' | 'jpeg' | 'gif') =>
  sharp({ create: { width: 400, height: 300, channels: 3, background: format === 'png' ? 'red' : 'blue' } })
    [format]()
    .toBuffer();

const MANUSCRIPT = `# The Sea

It was late.

![](map.png)

*The harbour*

![](ship.gif)

*The ship*

# The Shore

It was early.`;

/** A program, and a manuscript with pictures beside its bookshelf. */
async function withManuscript(t: TestContext) {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const folder = join(program.settings.libraryPath, '..', 'Desk');
  await putFiles(folder, {
    "the king's_road.md": MANUSCRIPT,
    'map.png': await picture('png'),
    'ship.gif': await picture('gif'),
    'notes.rtf': 'x',
    'empty.txt': ' \n',
    'large.docx': Buffer.from('d0cf11e0a1b11ae1', 'hex'),
  });
  const analyze = async (name: string): Promise<ImportAnalysis> => {
    const reply = await program.ask('import:analyze', join(folder, name));
    assert.ok(reply.ok && reply.data, JSON.stringify(reply));
    return reply.data;
  };
  return { program, analyze, folder };
}

const requestOf = (analysis: ImportAnalysis, more: Partial<ImportRequest> = {}): ImportRequest => ({
  title: analysis.title,
  author: analysis.author,
  subtitle: analysis.subtitle,
  meta: analysis.meta,
  sections: analysis.sections,
  images: { token: analysis.imageToken, keep: analysis.images.map(({ id }) => id) },
  useCover: true,
  ...more,
});

async function textsOf(program: TestProgram, id: string): Promise<string[]> {
  const { manifest, texts } = await program.library.loadAllChapters(id);
  return allChapters(manifest).map(({ chapter }) => texts[chapter.id]!); // an id can be a number, which comes first in a record
}

test('a manuscript becomes a book with the chosen pictures, and without the others no word is missing', async (t) => {
  const { program, analyze } = await withManuscript(t);
  const analysis = await analyze("the king's_road.md");
  assert.deepEqual(
    [analysis.title, analysis.format, analysis.totalWords, analysis.confidence],
    ["The King's Road", 'md', 10, 'medium'],
  );
  const [map, ship] = analysis.images;
  assert.deepEqual([map?.format, map?.width, map?.caption, map?.italicCaption], ['PNG', 400, 'The harbour', true]);
  assert.deepEqual([ship?.format, ship?.supported, ship?.sectionId], ['GIF', true, analysis.sections[0]?.id]);
  assert.match(map?.thumb ?? '', /^data:image\/jpeg;base64,/);

  const reply = await program.ask(
    'import:commit',
    requestOf(analysis, { images: { token: analysis.imageToken, keep: ['md1'] } }),
  );
  assert.ok(reply.ok && reply.data);
  const { id, title, importedPictures, coverSet } = reply.data;
  assert.deepEqual([title, importedPictures, coverSet], ["The King's Road", 1, false]);
  const [sea = '', shore] = await textsOf(program, id);
  assert.match(sea, /^It was late\.\n\n!\[The harbour\]\(images\/map-[\da-f]{12}\.png ".*"\)\n\n\*The ship\*\n$/);
  assert.equal(shore, 'It was early.\n');
  assert.equal((await program.library.bookPictures(id)).pictures.length, 1);

  // The pictures are gone with the first book: the second has their captions as text.
  const again = await program.ask('import:commit', requestOf(analysis, { title: 'Again' }));
  assert.equal(again.ok && again.data?.importedPictures, 0);
  const [later] = await textsOf(program, (again.ok && again.data?.id) || '');
  assert.equal(later, 'It was late.\n\n*The harbour*\n\n*The ship*\n');
});

test('every word of a manuscript is in the book, or in a section that the review shows as skipped', async (t) => {
  const { program, analyze, folder } = await withManuscript(t);
  const prose = (word: string) => Array.from({ length: 450 }, (_, at) => `${word}${at}`).join(' ');
  const lines = [
    ...['THE WEIR', 'by Ada Ebb', 'Copyright 2026 Ada Ebb', 'To the keeper, who never slept.'],
    ...['Contents', 'High Water', 'Low Water', 'High Water', `${prose('rain')}.`, 'Contents: one watch, two keys'],
    ...[
      'Rent\t12',
      'Coal\t30',
      `She typed [@mike are you there] and ${prose('snow')}.`,
      'Low Water',
      `${prose('wind')}.`,
    ],
  ];
  await putFiles(folder, { 'weir.txt': lines.join('\n\n'), 'weir.md': lines.join('\n\n') });
  const wordsOf = (text: string) => (text.match(/[\p{L}\p{N}]+/gu) ?? []).sort();
  for (const name of ['weir.txt', 'weir.md']) {
    const analysis = await analyze(name);
    const reply = await program.ask('import:commit', requestOf(analysis, { title: name }));
    assert.ok(reply.ok && reply.data);
    const skipped = analysis.sections.filter(({ kind }) => kind === 'skip');
    const texts = [
      ...(await textsOf(program, reply.data.id)),
      ...skipped.flatMap(({ headingMd, md }) => [headingMd, md]),
    ];
    assert.deepEqual(wordsOf(texts.join(' ')), wordsOf(lines.join(' ')), name);
    assert.ok(skipped.reduce((sum, { words }) => sum + words, 0) < 20, name);
  }
});

test('a picture in a skipped section is neither stored nor counted', async (t) => {
  const { program, analyze } = await withManuscript(t);
  const analysis = await analyze("the king's_road.md");
  const [sea, shore] = analysis.sections;
  const reply = await program.ask(
    'import:commit',
    requestOf(analysis, { sections: [{ ...sea!, kind: 'skip' }, shore!] }),
  );
  assert.ok(reply.ok && reply.data);
  assert.equal(reply.data.importedPictures, 0);
  assert.deepEqual((await program.library.bookPictures(reply.data.id)).pictures, []);
});

test('whichever pictures of a Word document are chosen, no word of its text is missing', async (t) => {
  const { program, analyze, folder } = await withManuscript(t);
  const kinds = ['png', 'jpeg', 'gif', 'emf'];
  const withText = (kind: string, text: string, look = '') =>
    `<w:p><w:r><w:drawing><wp:inline><a:blip r:embed="${kind}"/></wp:inline></w:drawing></w:r></w:p><w:p><w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r></w:p>`;
  const files = kinds.map(async (kind) => [
    `word/${kind}`,
    kind === 'emf' ? Buffer.from('\x01\0\0\0 EMF') : await picture(kind as 'png'),
  ]);
  await putFiles(folder, {
    'four.docx': await docx(
      [
        withText('png', 'Red words.', '<w:i/>'),
        withText('jpeg', 'Plain words.'),
        withText('gif', 'Blue words.', '<w:i/>'),
        withText('emf', 'Lost words.', '<w:i/>'),
        withText('gone', 'Last words.', '<w:i/>'),
        withText('png', 'Other [words].', '<w:i/>'),
      ].join(''),
      {
        'word/_rels/document.xml.rels': `<R>${[...kinds, 'gone'].map((kind) => `<Relationship Id="${kind}" Type="/image" Target="${kind}"/>`).join('')}</R>`,
        ...Object.fromEntries(await Promise.all(files)),
      },
    ),
  });
  const choices: [keep: string[], stored: number, shown: number][] = [
    [['img1', 'img2', 'img3', 'img4'], 3, 4],
    [['img3'], 1, 1],
    [[], 0, 0],
  ];
  for (const [keep, stored, shown] of choices) {
    const analysis = await analyze('four.docx');
    assert.deepEqual(
      analysis.images.map(({ supported }) => supported),
      [true, true, true, false],
    );
    const request = requestOf(analysis, { title: `Book ${stored}`, images: { token: analysis.imageToken, keep } });
    const reply = await program.ask('import:commit', request);
    assert.equal(reply.ok && reply.data?.importedPictures, stored);
    const [text = ''] = await textsOf(program, (reply.ok && reply.data?.id) || '');
    const words = ['Red', 'Plain', 'Blue', 'Lost', 'Last'].filter((word) => text.split(`${word} words.`).length === 2);
    assert.equal(words.length, 5, text);
    assert.match(text, /Other \\?\[words/);
    assert.equal(text.split('](images/').length - 1, shown, text);
    assert.doesNotMatch(text, /import-image/);
  }
});

test('of several analyses, the last one asked for counts; closing the dialog ends any', async (t) => {
  const { program, analyze, folder } = await withManuscript(t);
  const begin = () => program.ask('import:analyze', join(folder, "the king's_road.md"));
  const closed = begin();
  await program.ask('import:stop');
  const older = begin();
  const analysis = await analyze("the king's_road.md");
  for (const reply of await Promise.all([closed, older])) assert.equal(!reply.ok && reply.error.code, 'CANCELLED');
  const made = await program.ask('import:commit', requestOf(analysis));
  assert.equal(made.ok && made.data?.importedPictures, 2);
});

test('a PDF is analysed by the pages that the window has read', async (t) => {
  const { program, folder } = await withManuscript(t);
  const file = join(folder, 'sea.pdf');
  const page = (s: string) =>
    JSON.stringify([{ w: 400, h: 600, images: 0, items: [{ s, x: 50, y: 500, w: 90, h: 10, f: 'r' }] }]);
  const analyze = async () => {
    const reply = await program.ask('import:analyze', file, { pdf: {} });
    return reply.ok ? reply.data?.totalWords : reply.error.message;
  };
  await program.ask('import:pdfPages', file, 0, page('One that was given up'));
  await program.ask('import:pdfPages', file, 0, page('It was late.'));
  await program.ask('import:pdfPages', file, 1, page('It was dark.'));
  assert.equal(await analyze(), 6);
  assert.equal(await analyze(), 'The PDF was not read.');
  const addresses = await Promise.all(
    ['sea.PDF', 'sea.pdf.txt'].map((name) => program.ask('import:readPdf', join(folder, name))),
  );
  assert.deepEqual(
    addresses.map((reply) => reply.ok || reply.error.message),
    [true, 'Not a PDF file.'],
  );
});

test('what cannot be imported is refused in words', async (t) => {
  const { program, folder } = await withManuscript(t);
  const cases: [file: string, message: RegExp][] = [
    ['notes.rtf', /^Unsupported file type "\.rtf"\. Choose a \.docx/],
    ['empty.txt', /^The file appears to be empty\.$/],
    ['large.docx', /^This document is from an older version of Word/],
    ['gone.docx', /^"gone\.docx" could not be found\.$/],
  ];
  for (const [file, message] of cases) {
    const reply = await program.ask('import:analyze', join(folder, file));
    assert.match(!reply.ok ? reply.error.message : '', message, file);
  }
});

test('each answer to a taken title leaves the old book where the writer wants it', async (t) => {
  const { program, analyze } = await withManuscript(t);
  const { library } = program;
  t.mock.method(library.host, 'moveToTrash', (path: string) => rm(path, { recursive: true }));
  const analysis = await analyze("the king's_road.md");
  const sections: ImportRequest['sections'] = [{ kind: 'chapter', title: 'New', md: 'New.', headingMd: '' }];
  const commit = (conflict?: ImportRequest['conflict']) =>
    program.ask('import:commit', requestOf(analysis, { title: ' Tide ', sections, ...(conflict && { conflict }) }));
  const shelf = async () => {
    const { active, archived } = await library.listBooks();
    return [active, archived].map((books) =>
      books
        .map(({ title, folder }) => `${title}|${folder}`)
        .sort()
        .join(),
    );
  };
  const { id } = await library.createBook({ title: 'Tide' });
  const before = await snapshot(join(library.root(), 'Tide'));

  const refused = await commit();
  assert.ok(!refused.ok && refused.error.code === 'EXISTS');
  assert.equal(Object(refused.error.status).activeId, id);

  const { set } = library.selfWrites;
  library.selfWrites.set = (path, write) => {
    if (path.endsWith('.md')) throw Object.assign(new Error('The disk is full.'), { code: 'ENOSPC' });
    return set.call(library.selfWrites, path, write);
  };
  for (const mode of ['overwrite', 'archive', 'renameExisting'] as const)
    assert.equal((await commit({ mode, existingNewName: 'Old Tide' })).ok, false);
  library.selfWrites.set = set;
  assert.deepEqual(await shelf(), ['Tide|Tide', '']);
  assert.deepEqual(await snapshot(join(library.root(), 'Tide')), before);

  assert.ok((await commit({ mode: 'renameNew', newName: 'Ebb' })).ok);
  assert.deepEqual(await shelf(), ['Ebb|Ebb,Tide|Tide', '']);
  assert.deepEqual(await snapshot(join(library.root(), 'Tide')), before);

  assert.ok((await commit({ mode: 'renameExisting', existingNewName: 'Old Tide' })).ok);
  assert.deepEqual(await shelf(), ['Ebb|Ebb,Old Tide|Old Tide,Tide|Tide', '']);
  assert.equal((await library.getBook(id)).manifest.title, 'Old Tide');

  assert.ok((await commit({ mode: 'archive' })).ok);
  assert.deepEqual(await shelf(), ['Ebb|Ebb,Old Tide|Old Tide,Tide|Tide', 'Tide|Tide']);

  const replaced = (await library.nameStatus('Tide')).activeId;
  assert.ok((await commit({ mode: 'overwrite' })).ok);
  assert.ok(program.log.includes(`cloud noteDeleted ${replaced}`));
  assert.notEqual((await library.nameStatus('Tide')).activeId, replaced);
});

test('a new manuscript replaces that of a book, whose copy in the Archive equals the old book', async (t) => {
  const { program, analyze } = await withManuscript(t);
  const { library } = program;
  const analysis = await analyze("the king's_road.md");
  const { id } = await library.createBook({ title: 'Tide', structure: { body: [{ title: 'Old', md: 'Old words.' }] } });
  const chapters = join(library.root(), 'Tide', 'chapters');
  const before = await snapshot(chapters);
  const { sections, images } = requestOf(analysis);

  const skipped = sections.map((section) => ({ ...section, kind: 'skip' as const }));
  const refused = await program.ask('book:replaceManuscript', id, {
    sections: skipped,
    images,
    archiveTitle: 'Tide 1',
  });
  assert.ok(!refused.ok && refused.error.code === 'EMPTY');
  assert.deepEqual(await snapshot(chapters), before);

  const reply = await program.ask('book:replaceManuscript', id, { sections, images, archiveTitle: ' Tide 1 ' });
  assert.ok(reply.ok && reply.data?.archived);
  assert.equal(reply.data.id, id);
  assert.equal(reply.data.importedPictures, 2);
  assert.ok(program.log.includes(`cloud markDirty ${reply.data.archived}`));
  assert.deepEqual(await snapshot(join((await library.locate(reply.data.archived)).dir, 'chapters')), before);
  assert.equal((await textsOf(program, id)).length, 2);
  assert.match(await readFile(join(chapters, '..', '_contents.md'), 'utf8'), /The Shore/);
});
