import { Transform } from '@tiptap/pm/transform';
import { trackSave } from '../../app/flush.ts';
import { countOf } from '../../app/format.ts';
import { IpcError, ipcInvoke, messageOf } from '../../app/request.ts';
import type { DialogService } from '../../kit/dialogService.ts';
import type { Toast } from '../../kit/toast.ts';
import type { BookSession } from '../bookSession.ts';
import { placedBlocks } from '../text/textMap.ts';
import { docToMarkdown } from '../text/toMarkdown.ts';
import { searchBook } from './bookSearch.ts';
import { findMatches } from './expressions.ts';
import { withMatches } from './findState.ts';
import { blocksOf, type NovelChapter } from './novelText.ts';
import { otherMatchesText } from './otherTexts.ts';
import { isFoundAgain, type SearchOptions, sameSearchOptions } from './pattern.ts';
import { replaceMatches } from './replacing.ts';
import { MOST_MATCHES, placeMatch } from './searchLayer.ts';

interface Replacing {
  session: BookSession;
  query: string;
  replacement: string;
  options: SearchOptions;
  dialogs: Pick<DialogService, 'confirm'>;
  toast: Toast;
}

const LONG = 15_000;

const matches = (count: number) => `${count} ${count === 1 ? 'match' : 'matches'}`;
const listed = (names: readonly string[]) => names.join(', ');

/** Replaces every match in the whole book, once the writer has agreed. Chapters that would lose formatting stay. */
export async function replaceAllInBook(replacing: Replacing): Promise<void> {
  const { session, query, options, toast } = replacing;
  const found = await searchBook(session, query, options);
  session.find.set({ book: found });
  const notRead = found.unread.length ? ` Could not be read, so not searched: ${listed(found.unread)}.` : '';
  const results = withMatches(found);
  if (!results.length) {
    const more = otherMatchesText(found.elsewhere) + notRead;
    toast(`No matches in this book.${more}`, more ? { timeout: LONG } : {});
    return;
  }
  const kept = results.filter(({ unkept }) => !unkept);
  const unkept = results.filter((result) => result.unkept).map(({ label }) => label);
  if (!kept.length) {
    const who = unkept.length === 1 ? 'chapter with matches has' : 'chapters with matches have';
    toast(
      `Nothing was replaced: the ${who} formatting Marrowleaf can’t keep (${listed(unkept)}). To replace there, open the chapter and use Replace all in chapter; a copy of the chapter as it was is kept first.`,
      { timeout: LONG },
    );
    return;
  }
  const total = kept.reduce((sum, { count }) => sum + count, 0);
  if (!(await replacing.dialogs.confirm(question(replacing, total, kept.length, unkept)))) return;
  // Half a book with other words would be worse than a moment's wait.
  await trackSave(carryOut(replacing, notRead), 'Replacing in the whole book…').catch((error) =>
    toast(`Replace stopped: ${messageOf(error)}`, { kind: 'error' }),
  );
  await lookAgain(replacing);
}

/** The list shows what is left, in whichever chapter the writer is by now; unless they look for something else. */
async function lookAgain({ session, query, options }: Replacing): Promise<void> {
  const isAskedFor = () => {
    const { open, searched } = session.find.getView();
    return open && searched?.query === query && searched.scope === 'book' && sameSearchOptions(searched.opts, options);
  };
  if (!isAskedFor()) return;
  const book = await searchBook(session, query, options);
  if (isAskedFor()) session.find.set({ book });
}

function question({ query, replacement }: Replacing, total: number, chapters: number, unkept: readonly string[]) {
  const [has, isLeft] =
    unkept.length === 1
      ? ['chapter with matches has', 'is left as it is']
      : ['chapters with matches have', 'are left as they are'];
  const left = unkept.length
    ? `\n\n${unkept.length} ${has} formatting Marrowleaf can’t keep and ${isLeft}: ${listed(unkept)}.`
    : '';
  return {
    title: 'Replace in whole book?',
    message: `Replace ${matches(total)} of “${query}” with “${replacement}” across ${countOf(chapters, 'chapter')}?${left}\n\nThe open chapter can be undone with Ctrl+Z; other chapters are saved immediately.`,
    confirmLabel: 'Replace all',
  };
}

async function carryOut(replacing: Replacing, notRead: string): Promise<void> {
  const { session, toast } = replacing;
  const unkept: string[] = [];
  const changed: string[] = [];
  const unfinished: string[] = [];
  let count = 0;
  try {
    await session.flushEditor();
    const { chapters } = await session.novel.read();
    for (const chapter of chapters) {
      const done = await replaceInChapter(replacing, chapter);
      if (done === 'unkept') unkept.push(chapter.name);
      else if (done === 'changed') changed.push(chapter.name);
      else {
        count += done.count;
        if (done.isCut) unfinished.push(chapter.name);
      }
    }
    await session.flushEditor();
    const tails = [
      unfinished.length && ` There are more in ${listed(unfinished)}. Replace again to go on.`,
      unkept.length &&
        ` Not changed, because they have formatting Marrowleaf can’t keep: ${listed(unkept)}. To replace there, open the chapter and use Replace all in chapter.`,
      changed.length &&
        ` Not changed, because another program changed them meanwhile: ${listed(changed)} (the replaced text is kept in the book folder’s .versions folder).`,
      notRead,
    ].filter(Boolean);
    const done = `Replaced ${count} match${count === 1 ? '' : 'es'} across the book.`;
    toast(done + tails.join(''), tails.length ? { timeout: LONG } : { kind: 'success' });
  } finally {
    await session.reload();
  }
}

interface Replaced {
  count: number;
  /** Some matches are left. */
  isCut: boolean;
}

/** Which chapter is open is asked at each one's turn: the writer may have gone on to another since. */
async function replaceInChapter(replacing: Replacing, chapter: NovelChapter): Promise<Replaced | 'unkept' | 'changed'> {
  const { session, query, replacement, options } = replacing;
  const live = session.liveEditor(chapter.id);
  const doc = live ? live.editor.state.doc : chapter.doc;
  const blocks = placedBlocks(doc);
  const texts = await findMatches(live ? blocksOf(doc) : chapter.blocks, query, options);
  const all = blocks.flatMap((block, at) => texts[at]!.map((match) => placeMatch(block, match)));
  const isCut = all.length > MOST_MATCHES && !isFoundAgain(replacement, query, options);
  const found = isCut ? all.slice(0, MOST_MATCHES) : all;
  const done = { count: found.length, isCut };
  if (!found.length) return done;
  if (chapter.isUnkept && !live?.isDirty()) return 'unkept';
  const isStill = session.liveEditor(chapter.id) === live && (!live || live.editor.state.doc === doc);
  if (!isStill) return replaceInChapter(replacing, chapter); // it was opened, left or typed in meanwhile
  if (live) {
    const { tr } = live.editor.state;
    replaceMatches(tr, found, replacement, options);
    live.editor.view.dispatch(tr);
    return done;
  }
  const tr = new Transform(doc);
  replaceMatches(tr, found, replacement, options);
  try {
    const md = docToMarkdown(tr.doc);
    const { words } = await trackSave(ipcInvoke('chapter:write', session.bookId, chapter.id, md, { base: chapter.md }));
    session.chapterSaved(chapter.id, md, words);
    session.comments.of(chapter.id).followText(tr);
    return done;
  } catch (error) {
    if (error instanceof IpcError && error.code === 'CHANGED_ON_DISK') return 'changed';
    throw new Error(`“${chapter.name}” could not be changed: ${messageOf(error)}`);
  }
}
