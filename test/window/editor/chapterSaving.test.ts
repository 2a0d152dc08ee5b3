import assert from 'node:assert/strict';
import { access, appendFile, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { isMissing } from '../../../src/main/disk.ts';
import { IpcError, type ipcInvoke } from '../../../src/window/app/request.ts';
import { ChapterSaving } from '../../../src/window/editor/saving/chapterSaving.ts';
import { chapterLeft } from '../../../src/window/editor/saving/lastSaves.ts';
import type { TextLayers } from '../../../src/window/editor/saving/savingTypes.ts';
import { copiesIn } from '../../main/library/shelf.ts';
import { newProgram } from '../../main/program.ts';

/** A chapter on a real bookshelf, in an editor that is nothing but a text. A null text: the file is missing. */
async function openChapter(t: TestContext, md: string | null, layers: TextLayers = {}) {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const { id: bookId, body } = await program.library.createBook({ title: 'Tide' });
  const chapterId = body[0]!.id;
  const { file } = await program.library.readChapter(bookId, chapterId);
  await program.library.uncopied.keepAll(); // the copies of the new book's data are made
  const versionsFolder = join(file, '../../.versions');
  await (md === null ? rm(file) : writeFile(file, md));

  const failing = new Set<string>();
  const told: string[] = [];
  const stage = {
    file,
    versionsFolder,
    failing,
    told,
    text: md ?? '',
    /** Undefined while there is no clipboard. */
    clipboard: '' as string | undefined,
    /** What the clipboard waits for before it takes a text. */
    press: Promise.resolve() as Promise<unknown>,
    /** Presses the button in the newest notice. */
    pressAction: undefined as (() => void) | undefined,
    /** The request that gets lost, or else its answer: the first one made is 1. */
    lost: undefined as { place: number; isAnswer: boolean } | undefined,
    requests: 0,
    /** The answers to all requests so far. */
    asked: undefined as Promise<unknown> | undefined,
    /** What a save waits for before it reaches the main process. */
    gate: Promise.resolve() as Promise<unknown>,
    type(text: string) {
      stage.text = text;
      saving.edited();
    },
    onDisk: () => readFile(file, 'utf8'),
    /** What was kept of the text, and why: "replaced: text". */
    async versions(): Promise<string[]> {
      const names = (await copiesIn(join(versionsFolder, '..'))).filter((name) => name.endsWith('.md'));
      const reason = (name: string) => /--([a-z-]+)(?:-\d+)?\.md$/.exec(name)?.[1];
      const texts = names.map(async (name) => `${reason(name)}: ${await readFile(join(versionsFolder, name), 'utf8')}`);
      try {
        return (await Promise.all(texts)).sort();
      } catch (error) {
        if (!isMissing(error)) throw error;
        return stage.versions(); // a newer one took the place of one meanwhile
      }
    },
    state: () => saving.getView().state,
  };
  const request = async (channel: 'chapter:read', ...args: [string, string]) => {
    if (String(channel) === 'chapter:write') await stage.gate;
    if (failing.has(channel)) throw new IpcError({ code: 'IO', message: 'The disk is full' });
    const lost = ++stage.requests === stage.lost?.place && stage.lost;
    if (lost && !lost.isAnswer) throw new IpcError({ code: 'IPC', message: 'Lost' });
    const asked = program.ask(channel, ...args);
    stage.asked = Promise.allSettled([stage.asked, asked]);
    const reply = await asked;
    if (lost) throw new IpcError({ code: 'IPC', message: 'Lost' });
    if (!reply.ok) throw new IpcError(reply.error);
    return reply.data;
  };
  const saving = new ChapterSaving({
    bookId,
    chapterId,
    layers,
    initialMd: stage.text,
    chapterLabel: () => 'Chapter 1',
    text: {
      toMarkdown: () => stage.text,
      snapshot() {
        const { text } = stage;
        return () => text;
      },
      replaceWith(next) {
        stage.text = next;
      },
    },
    autosaveSeconds: () => 600,
    onSaved: () => {},
    request: request as unknown as typeof ipcInvoke,
    toast(message, options) {
      stage.pressAction = options?.action?.onClick;
      return String(told.push(message));
    },
    async copyText(text) {
      await stage.press;
      if (stage.clipboard === undefined) throw new Error('There is no clipboard');
      stage.clipboard = text;
    },
  });
  t.after(() => saving.flush().catch(() => {}));
  return Object.assign(stage, { saving, bookId, chapterId });
}

test('a text that changed on disk is never written over; the writer’s own is kept until they choose', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  chapter.type('MINE.\n');
  await writeFile(chapter.file, 'THEIRS.\n');
  await chapter.saving.saveChapter();
  assert.equal(chapter.state(), 'conflict');
  assert.equal(await chapter.onDisk(), 'THEIRS.\n');
  assert.deepEqual(await chapter.versions(), ['not-saved: MINE.\n']);

  chapter.type('MINE AND MORE.\n');
  await chapter.saving.saveChapter(true);
  assert.equal(await chapter.onDisk(), 'THEIRS.\n');
  assert.match(chapter.told.at(-1)!, /Choose which version/);

  await chapter.saving.resolveDiskConflict(false);
  assert.equal(await chapter.onDisk(), 'MINE AND MORE.\n');
  assert.deepEqual(await chapter.versions(), ['not-saved: MINE.\n', 'replaced: THEIRS.\n']);
  assert.equal(chapter.state(), 'saved');
});

test('a question ends by itself when the other program takes its change back, or makes the writer’s own', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  const theyWrite = async (text: string) => {
    await writeFile(chapter.file, text);
    chapter.saving.applyExternalChange(text);
  };
  for (const end of ['Before.\n', 'MINE.\n']) {
    chapter.type('MINE.\n');
    await theyWrite('THEIRS.\n');
    assert.ok(chapter.saving.getView().conflict);
    await theyWrite(end);
    assert.equal(chapter.saving.getView().conflict, undefined);
    await chapter.saving.flush();
    assert.equal(await chapter.onDisk(), 'MINE.\n');
    assert.equal(chapter.state(), 'saved');
    await theyWrite('Before.\n');
  }
  while (!(await chapter.versions()).includes('replaced: THEIRS.\n'));
});

test('the version on disk comes in only after the writer’s text is kept, with what they typed last', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  chapter.type('MINE.\n');
  await writeFile(chapter.file, 'THEIRS.\n');
  await chapter.saving.saveChapter();
  await writeFile(chapter.file, 'THEIRS, AND NEWER.\n');
  const choice = chapter.saving.resolveDiskConflict(true);
  chapter.type('MINE, WHILE IT LOADS.\n');
  await choice;
  assert.equal(chapter.text, 'THEIRS, AND NEWER.\n');
  assert.equal(chapter.state(), 'saved');
  assert.deepEqual(await chapter.versions(), ['not-chosen: MINE, WHILE IT LOADS.\n', 'not-saved: MINE.\n']);
});

test('a save whose answer was lost excuses no later one, once the writer has chosen the version on disk', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  chapter.lost = { place: chapter.requests + 1, isAnswer: true };
  chapter.type('MINE.\n');
  await chapter.saving.saveChapter();
  await writeFile(chapter.file, 'THEIRS.\n');
  await chapter.saving.saveChapter();
  await chapter.saving.resolveDiskConflict(true);
  await writeFile(chapter.file, 'MINE.\n');
  chapter.type('NEWER.\n');
  await chapter.saving.saveChapter();
  assert.deepEqual([chapter.state(), await chapter.onDisk()], ['conflict', 'MINE.\n']);
});

test('without room for copies nothing is written over or replaced before it is safe elsewhere', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  await rm(chapter.versionsFolder, { recursive: true, force: true });
  await writeFile(chapter.versionsFolder, 'a file where the folder should be');
  chapter.type('MINE.\n');
  await writeFile(chapter.file, 'THEIRS.\n');
  await chapter.saving.saveChapter();

  await chapter.saving.resolveDiskConflict(false);
  assert.equal(await chapter.onDisk(), 'THEIRS.\n');
  assert.match(chapter.told.at(-1)!, /could not be copied, so it was not written over/);

  chapter.failing.add('chapter:keepVersion');
  await chapter.saving.resolveDiskConflict(true);
  assert.equal(chapter.clipboard, 'MINE.\n'); // which the next copy empties
  assert.equal(chapter.text, 'MINE.\n');
  assert.equal(chapter.state(), 'conflict');

  chapter.failing.clear();
  await chapter.saving.resolveDiskConflict(true);
  assert.equal(chapter.text, 'THEIRS.\n');
  const path = /in its own folder instead: (.*)/.exec(
    chapter.told.findLast((message) => /own folder/.test(message))!,
  )![1]!;
  assert.equal(await readFile(path, 'utf8'), 'MINE.\n');
});

test('a text that only its notice still holds is offered until it is copied', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  chapter.type('MINE.\n');
  chapter.failing.add('chapter:write').add('chapter:keepVersion');
  chapter.clipboard = undefined;
  await chapter.saving.flush().catch(() => {});
  const offer = chapter.told.at(-1)!;
  chapter.told.length = 0;
  chapter.pressAction!();
  await new Promise(setImmediate);
  assert.deepEqual(chapter.told, [offer]);
  chapter.clipboard = '';
  chapter.pressAction!();
  await new Promise(setImmediate);
  assert.deepEqual([chapter.clipboard, chapter.told], ['MINE.\n', [offer]]);

  chapter.failing.clear();
  await chapter.saving.flush();
});

test('of what cannot be saved for long there is one copy, without a word, until it can', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const chapter = await openChapter(t, 'Before.\n');
  await writeFile(chapter.file, 'THEIRS.\n');
  const writeOn = async (text: string) => {
    chapter.type(text);
    await chapter.saving.saveChapter();
    t.mock.timers.tick(60_000);
    while (!(await chapter.versions()).includes(`unsaved: ${text}`)) await new Promise(setImmediate);
    await chapter.asked;
    await new Promise(setImmediate); // until the answer is heard
  };
  chapter.type('MINE.\n');
  await chapter.saving.saveChapter();
  await writeOn('MINE, for a minute.\n');
  await writeOn('MINE, for a minute, then for two.\n');
  assert.deepEqual(await chapter.versions(), ['not-saved: MINE.\n', 'unsaved: MINE, for a minute, then for two.\n']);
  assert.deepEqual(chapter.told, []);
  await chapter.saving.resolveDiskConflict(false);
  assert.equal(await chapter.onDisk(), 'MINE, for a minute, then for two.\n');
});

test('a chapter whose file was deleted keeps its text, and the next save writes the file', async (t) => {
  const chapter = await openChapter(t, 'All of it.\n');
  await rm(chapter.file);
  await chapter.saving.saveChapter(true); // before anyone has told that the file is gone
  assert.equal(await chapter.onDisk(), 'All of it.\n');

  await rm(chapter.file);
  chapter.saving.applyExternalChange('', { missing: true });
  assert.equal(chapter.text, 'All of it.\n');
  assert.equal(chapter.state(), 'dirty');
  await chapter.saving.flush();
  assert.equal(await chapter.onDisk(), 'All of it.\n');
  assert.equal(chapter.state(), 'saved');
});

test('an editor that opened without a file writes none until something is typed', async (t) => {
  const chapter = await openChapter(t, null);
  await chapter.saving.saveChapter(true);
  await chapter.saving.flush();
  await assert.rejects(access(chapter.file));
  chapter.type('First words.\n');
  await chapter.saving.flush();
  assert.equal(await chapter.onDisk(), 'First words.\n');
});

test('the steps of another program push only each other out of the copies', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  chapter.type('The paragraph.\n');
  await chapter.saving.saveChapter();
  for (let step = 1; step <= 22; step++) {
    await writeFile(chapter.file, `Step ${step}.\n`);
    chapter.saving.applyExternalChange(`Step ${step}.\n`);
    while ((await chapter.versions()).length < Math.min(step, 21));
  }
  assert.ok((await chapter.versions()).includes('saved: The paragraph.\n'));
  const isDone = async () => {
    const replaced = (await chapter.versions()).filter((copy) => copy.startsWith('replaced'));
    return replaced.length === 20 && replaced.includes('replaced: Step 21.\n');
  };
  while (!(await isDone()));
});

test('a change from outside is taken in at once when nothing is unsaved, and its forerunner is kept', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  await mkdir(chapter.versionsFolder, { recursive: true });
  chapter.type('Before!\n');
  chapter.type('Before.\n'); // typed and taken back: no edit is left
  await writeFile(chapter.file, 'Another.\n');
  chapter.saving.applyExternalChange('Another.\r\n\r\n');
  assert.equal(chapter.text, 'Another.\n');
  assert.equal(chapter.state(), 'saved');
  while (!(await chapter.versions()).length);
  assert.deepEqual(await chapter.versions(), ['saved: Before.\n']);

  chapter.type('Typed on.\n');
  await chapter.saving.saveChapter();
  assert.equal(await chapter.onDisk(), 'Typed on.\n');
  chapter.saving.applyExternalChange('Typed on.\n');
  assert.equal(chapter.told.length, 1);
});

test('a change from outside during a save is the writer’s to judge, whatever becomes of the save', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  const gate = Promise.withResolvers<void>();
  chapter.gate = gate.promise;
  chapter.type('MINE.\n');
  const save = chapter.saving.saveChapter();
  chapter.saving.applyExternalChange('THEIRS.\n');
  gate.resolve();
  await save;
  assert.equal(chapter.state(), 'conflict');
  assert.equal(chapter.text, 'MINE.\n');
});

for (const isAnswer of [false, true]) {
  const what = isAnswer ? 'an answer' : 'a request';
  test(`wherever ${what} gets lost, nothing counts as saved that is not, and no word is gone`, async (t) => {
    for (let place = 1, wasLost = true; wasLost; place++) {
      const chapter = await openChapter(t, 'Start.\n');
      const { saving, file, type } = chapter;
      chapter.lost = { place, isAnswer };
      const story: string[] = [];
      const others = (word: string) => appendFile(file, `\n${word}\n`);
      const write = (word: string) => type(`${chapter.text}\n${word}\n`);
      const step = async (name: string, doing: Promise<unknown>) => {
        await doing;
        story.push(`${name}: ${chapter.state()}`);
        if (chapter.state() === 'saved') assert.equal(await chapter.onDisk(), chapter.text, story.join('\n'));
      };
      write('one');
      await step('save', saving.saveChapter());
      write('two');
      await step('save again', saving.saveChapter(true));
      assert.notEqual(chapter.state(), 'conflict', 'with a text of the writer’s own');
      write('three');
      await others('four');
      await step('save over another text', saving.saveChapter());
      await step('choose mine', saving.resolveDiskConflict(false));
      write('five');
      await others('six');
      await step('flush', saving.flush());
      await step('choose theirs', saving.resolveDiskConflict(true));
      write('seven');
      saving.leave();
      await chapterLeft(chapter.bookId, chapter.chapterId);
      const texts = [await chapter.onDisk(), chapter.clipboard, ...(await chapter.versions())].join('\n');
      for (const word of ['one', 'two', 'three', 'four', 'five', 'six', 'seven'])
        assert.match(texts, new RegExp(`\\b${word}\\b`), story.join('\n'));
      wasLost = chapter.requests >= place;
    }
  });
}

test('leaving a chapter waits for its save; what fails is tried again, then kept, and the next reader waits', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  const gate = Promise.withResolvers<void>();
  chapter.gate = gate.promise;
  chapter.type('Nearly lost.\n');
  void chapter.saving.saveChapter();
  chapter.saving.leave();
  chapter.text = '';
  chapter.failing.add('chapter:write');
  const isLeft = chapterLeft(chapter.bookId, chapter.chapterId);
  gate.resolve();
  await isLeft;
  assert.equal(await chapter.onDisk(), 'Before.\n');
  assert.deepEqual(await chapter.versions(), ['unsaved: Nearly lost.\n']);
  assert.match(
    chapter.told.join('\n'),
    /^Your last edits in Chapter 1 could not be saved. They are kept in the book folder: \.versions\S+$/,
  );
});

test('leaving does not write over a text changed on disk', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  chapter.type('MINE.\n');
  await writeFile(chapter.file, 'THEIRS.\n');
  chapter.saving.leave();
  await chapterLeft(chapter.bookId, chapter.chapterId);
  assert.equal(await chapter.onDisk(), 'THEIRS.\n');
  assert.deepEqual(await chapter.versions(), ['not-saved: MINE.\n']);
  assert.match(chapter.told.join('\n'), /^Chapter 1 was changed on disk, so your last edits were not saved over it/);
});

test('a flush that cannot save puts the text in the book’s folder, in the program’s own, or on the clipboard', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  chapter.failing.add('chapter:write');
  chapter.type('One.\n');
  await chapter.saving.flush();
  assert.equal(chapter.state(), 'error');
  assert.deepEqual(await chapter.versions(), ['unsaved: One.\n']);

  chapter.failing.add('chapter:keepVersion');
  chapter.type('Two.\n');
  await chapter.saving.flush();
  assert.equal(chapter.clipboard, 'Two.\n');
  assert.match(chapter.told.at(-1)!, /is on the clipboard: paste it somewhere safe\.$/);

  chapter.failing.clear();
  await chapter.saving.flush();
  assert.equal(await chapter.onDisk(), 'Two.\n');
});

test('a save that never ends holds up nobody: its text is kept elsewhere meanwhile', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  const gate = Promise.withResolvers<void>();
  chapter.gate = gate.promise;
  t.mock.timers.enable({ apis: ['setTimeout'] });
  chapter.type('MINE.\n');
  const flush = chapter.saving.flush();
  await new Promise(setImmediate);
  t.mock.timers.tick(10_000);
  t.mock.timers.reset();
  const [unsaved] = await flush;
  assert.equal(unsaved!.what, 'your last edits in Chapter 1');
  assert.equal(await readFile(join(chapter.versionsFolder, '..', unsaved!.keptAt!), 'utf8'), 'MINE.\n');

  gate.resolve();
  assert.deepEqual(await chapter.saving.flush(), []);
  assert.equal(await chapter.onDisk(), 'MINE.\n');
});

test('a clipboard that never answers holds up nobody: the text is offered', async (t) => {
  const chapter = await openChapter(t, 'Before.\n');
  chapter.failing.add('chapter:write').add('chapter:keepVersion');
  chapter.press = new Promise(() => {});
  chapter.type('MINE.\n');
  assert.deepEqual(await chapter.saving.flush(), [{ what: 'your last edits in Chapter 1', keptAt: undefined }]);
  chapter.press = Promise.resolve();
  chapter.pressAction!();
  await new Promise(setImmediate);
  assert.equal(chapter.clipboard, 'MINE.\n');
  chapter.failing.clear();
});

test('a save comes a while after the first edit, not pushed back by later ones; a failed one is tried again', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const saves: string[] = [];
  let fails = false;
  const open = (autosaveSeconds: unknown) => {
    let text = '';
    const saving = new ChapterSaving({
      bookId: 'b',
      chapterId: 'c',
      initialMd: '',
      chapterLabel: () => '',
      text: { toMarkdown: () => text, snapshot: () => () => '', replaceWith: () => {} },
      autosaveSeconds: () => autosaveSeconds as number,
      onSaved: () => {},
      request: (async (_channel: string, _book: string, _chapter: string, md: string) => {
        saves.push(md);
        if (fails) throw new Error('No disk');
        return { words: 1, savedAt: '' };
      }) as unknown as typeof ipcInvoke,
      toast: () => '',
      copyText: async () => {},
    });
    return (typed: string) => {
      text += typed;
      saving.edited();
    };
  };
  const pass = async (seconds: number) => {
    t.mock.timers.tick(seconds * 1000);
    await new Promise(setImmediate);
  };

  for (const [setting, seconds] of [
    [5, 5],
    [0, 5],
    ['', 5],
    ['soon', 5],
    [0.4, 1],
    [30, 30],
  ] as const) {
    const type = open(setting);
    type('a');
    await pass(seconds - 0.1);
    type('b');
    assert.deepEqual(saves.splice(0), [], `${setting}`);
    await pass(0.1);
    assert.deepEqual(saves.splice(0), ['ab'], `${setting}`);
  }

  const type = open(5);
  fails = true;
  type('a');
  await pass(5);
  type('b');
  await pass(9.9);
  assert.deepEqual(saves.splice(0), ['a']);
  fails = false;
  await pass(0.1);
  assert.deepEqual(saves.splice(0), ['ab']);
});

test('formatting that the editor cannot keep is told of once, and again when there is more of it', async (t) => {
  const chapter = await openChapter(t, 'A [link](https://a.example).\n');
  const warns = () => chapter.saving.getView().warnsOfFormats;
  assert.ok(warns());
  chapter.saving.dismissFormats();
  assert.ok(!warns());
  chapter.saving.applyExternalChange('A [link](https://a.example) and [one more](https://b.example).\n');
  assert.ok(warns());
  chapter.saving.applyExternalChange('No link.\n');
  chapter.saving.applyExternalChange('A [link](https://a.example).\n');
  assert.ok(warns());
});

test('what lies over the text is stored along with it, and laid over a text from disk', async (t) => {
  const log: string[] = [];
  const note = (event: string) => () => void log.push(event);
  const chapter = await openChapter(t, 'Before.\n', {
    flush: async () => log.push('flush'),
    textSaved: note('text saved'),
    store: note('store'),
    noteBeforeReload() {
      const before = chapter.text;
      return () => void log.push(`${before.trim()} → ${chapter.text.trim()}`);
    },
  });
  chapter.type('After.\n');
  await chapter.saving.flush();
  chapter.saving.applyExternalChange('Theirs.\n');
  assert.deepEqual(log, ['flush', 'text saved', 'store', 'After. → Theirs.']);
});
