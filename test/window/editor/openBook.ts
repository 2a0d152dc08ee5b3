import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import { allChapters } from '../../../src/shared/book/structure/index.ts';
import type { Channel } from '../../../src/shared/channels/index.ts';
import { IpcError, type ipcInvoke } from '../../../src/window/app/request.ts';
import { BookSession } from '../../../src/window/editor/bookSession.ts';
import { ChapterSaving } from '../../../src/window/editor/saving/chapterSaving.ts';
import type { ChapterEditorHandle } from '../../../src/window/editor/saving/savingTypes.ts';
import type { ToastOptions } from '../../../src/window/kit/toast.ts';
import { putFiles } from '../../main/library/shelf.ts';
import { newProgram } from '../../main/program.ts';
import { drawn, tree } from '../../shared/book/trees.ts';

/**
 * A book of this tree ("front | a P(b c) | back") open on a real bookshelf. Its editors are nothing but texts, saved as
 * the real ones are.
 */
export async function openBook(
  t: TestContext,
  names: string,
  { at, meanwhile }: { at?: string; meanwhile?: (session: BookSession) => unknown } = {},
) {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const folder = join(program.library.root(), 'Tide');
  const book = { id: 'tide', title: 'Tide', ...tree(names) };
  const texts = allChapters(book).map(({ chapter: { id, file } }) => [file, `${id}, as it was.\n`]);
  await putFiles(folder, { 'book.json': book, ...Object.fromEntries(texts) });

  const stage = {
    program,
    folder,
    told: [] as string[],
    /** What a request waits for after it was answered, by channel and chapter: "chapter:read one". */
    slow: {} as Record<string, Promise<unknown>>,
    /** Requests that the main process has answered, in the same form. */
    answered: [] as string[],
    /** What becomes of the next request: it can get lost on its way, or its answer can. */
    fate: (): 'answered' | 'lost' | 'unanswered' => 'answered',
    clipboard: [] as string[],
    isInText: false,
    /** What the writer types while a new page is being made. */
    typedAhead: '',
    /** Ends when the writer stops typing. */
    rest: Promise.resolve(),
    wentToShelf: 0,
    text: '',
    type(text: string) {
      stage.text = text;
      saving?.edited();
    },
    /** Settles a conflict between the page and the disk. */
    choose: async (disk: boolean) => saving?.resolveDiskConflict(disk),
    saveState: () => saving?.getView().state,
    fileOf: (id: string) => readFile(join(folder, `chapters/${id}.md`), 'utf8'),
    /** The tree on the screen, and the chapter in the editor. */
    shows: () => `${drawn(session.getView().book!.manifest)}: ${session.getView().chapter?.id}`,
    /** The tree on disk. */
    record: async () => drawn(JSON.parse(await readFile(join(folder, 'book.json'), 'utf8'))),
  };
  const request = async (channel: Channel, ...args: string[]) => {
    const fate = stage.fate();
    const reply = fate !== 'lost' && (await program.ask(channel, ...(args as never)));
    const name = `${channel} ${args[1]}`;
    if (!reply || fate === 'unanswered') {
      stage.told.push(`(${fate}: ${name})`);
      throw new IpcError({ code: 'IPC', message: 'Lost' });
    }
    stage.answered.push(name);
    await stage.slow[name];
    if (!reply.ok) throw new IpcError(reply.error);
    return reply.data;
  };
  const tools = {
    bookId: book.id,
    request: request as unknown as typeof ipcInvoke,
    toast: (message: string, { title }: ToastOptions = {}) =>
      String(stage.told.push([title, message].filter(Boolean).join(': '))),
  };
  const typedAhead = () => ({
    listen() {},
    isListening: () => false,
    take() {
      const typed = stage.typedAhead;
      stage.typedAhead = '';
      return typed;
    },
  });
  const session = new BookSession({
    ...tools,
    goShelf: () => void stage.wentToShelf++,
    typedAhead,
    atRest: () => stage.rest,
  });

  let saving: ChapterSaving | undefined;
  let shown: string | undefined;
  session.subscribe(() => {
    const { chapter } = session.getView();
    if (chapter?.id === shown) return;
    shown = chapter?.id;
    saving?.leave();
    saving = undefined;
    if (!chapter) return;
    stage.text = chapter.md;
    const live = new ChapterSaving({
      ...tools,
      chapterId: chapter.id,
      initialMd: chapter.md,
      chapterLabel: () => chapter.head.chapterLabel,
      text: textOf(stage),
      autosaveSeconds: () => 600,
      onSaved: session.chapterSaved,
      copyText: async (text) => stage.clipboard.push(text),
    });
    saving = live;
    session.holdEditor({
      flush: () => live.flush(),
      leaveField() {},
      isInText: () => stage.isInText,
      isWrittenOn: () => stage.isInText,
      goOn() {},
      externalUpdate: (md, options) => live.applyExternalChange(md, options),
      isDirty: () => live.isDirty(),
    } as ChapterEditorHandle);
    if (chapter.typed) stage.type(`${chapter.md}${chapter.typed}`);
  });
  t.after(async () => {
    await session.flushEditor();
    saving?.leave(); // or a save that fails would be tried for ever
    session.leave();
  });
  await Promise.all([session.open(at), meanwhile?.(session)]);
  return Object.assign(stage, { session });
}

/** The text on the stage as its editor sees it; another chapter's text does not reach an editor that was left. */
function textOf(stage: { text: string }) {
  return {
    toMarkdown: () => stage.text,
    snapshot() {
      const { text } = stage;
      return () => text;
    },
    replaceWith(md: string) {
      stage.text = md;
    },
  };
}
