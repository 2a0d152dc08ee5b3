import { normalizeMd } from '../../../shared/book/markdown/index.ts';
import { allChapters, computeLabels } from '../../../shared/book/structure/index.ts';
import type { ChapterEntry } from '../../../shared/book/types.ts';
import { takingTurns } from '../../../shared/inTurn.ts';
import type { OverwrittenData } from '../../../shared/library/types.ts';
import { orMissing } from '../../disk.ts';
import { mapParallel } from '../../parallel.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { loadAllChapters, readChapterFile } from '../chapters/chapterText.ts';
import { countChapters } from '../chapters/wordCounts.ts';
import type { Library } from '../index.ts';
import { type BookRecord, readBook } from '../locate.ts';
import { chapterFile } from '../paths.ts';
import { decodeOptions, readLastManifest } from '../record/manifest.ts';
import { chapterPlace } from './chapterCopies.ts';
import { lastSavedTexts, type SavedText } from './lastSavedTexts.ts';
import { correctedIn, lostParagraphs, newIn } from './lostWords.ts';
import { keepVersion } from './textCopies.ts';
import { OVERWRITTEN, relabel, SAVED } from './versionsFolder.ts';

/** Chapters that are compared at once. */
const READ_AT_ONCE = 8;

/** Paragraphs that the writer had saved, and that another program took from a chapter. They may stand in another one. */
interface Loss {
  chapter: ChapterEntry;
  saved: SavedText;
  paragraphs: string[];
  /** What the chapter held instead. */
  now: string;
}

/** What was seen as it happened, by book: the writer may have gone on from the other program's text before they are told. */
const seen = new WeakMap<Bookshelf, Map<string, Loss[]>>();

function lossOf(chapter: ChapterEntry, saved: SavedText | undefined, text: string): Loss | undefined {
  const now = normalizeMd(text);
  const paragraphs = saved && saved.text !== now ? lostParagraphs(saved.text, [now]) : [];
  return saved && paragraphs.length ? { chapter, saved, paragraphs, now } : undefined;
}

/** Another program has written a chapter's file. */
export async function noteForeignText(library: Library, id: string, chapterId: string, text: string): Promise<void> {
  await library.uncopied.keep(chapterPlace(id, chapterId));
  const loss = await readBook(library, id, async ({ dir, m }) => {
    const chapter = allChapters(m).find((place) => place.chapter.id === chapterId)?.chapter;
    return chapter && lossOf(chapter, await (await lastSavedTexts(dir, m))(chapter, Date.now()), text);
  });
  if (!loss) return;
  const byBook = seen.get(library) ?? new Map<string, Loss[]>();
  seen.set(library, byBook.set(id, [...withoutThose(byBook.get(id), [loss]), loss]));
}

const withoutThose = (losses: readonly Loss[] = [], others: readonly Loss[]): Loss[] =>
  losses.filter(({ saved }) => !others.some((other) => other.saved.copy === saved.copy));

/** An agent changes one file after the other, and may put a paragraph into another chapter: its files have to rest so long. */
const REST_MS = 60_000;
/** The last one who waits for a book to rest. */
const waiting = new Map<string, symbol>();

async function isAtRest(id: string): Promise<boolean> {
  const own = Symbol(id);
  waiting.set(id, own);
  await new Promise<void>((resolve) => setTimeout(resolve, REST_MS).unref());
  return waiting.get(id) === own;
}

/** Two looks at once would tell of the same loss. */
const inTurn = takingTurns();

/**
 * Names the chapters from which another program has taken a whole paragraph that the writer had saved: at once as the book
 * `opens`, else when its files have rested. What the writer finds there is theirs from then on, so each loss is told once.
 */
export async function overwrittenTexts(library: Library, id: string, opens = false): Promise<OverwrittenData[]> {
  return opens || (await isAtRest(id)) ? inTurn(() => look(library, id)) : [];
}

async function look(library: Library, id: string): Promise<OverwrittenData[]> {
  let found: Look = { saved: [], losses: [] };
  let earlier: Loss[] = [];
  // A save of the writer's own in between would pass for another program's.
  await library.observe(async () => {
    const look = await readBook(library, id, (book) => lookAt(library, book), readLastManifest);
    return () => {
      found = look;
      earlier = withoutThose(seen.get(library)?.get(id), look.losses);
      seen.get(library)?.delete(id);
    };
  });
  const losses = [...found.losses, ...earlier];
  const { dir } = await library.locate(id);
  if (!losses.length) return [];
  const told = await tell(library, id, { ...found, losses });
  for (const { chapter, now } of found.losses) await keepVersion(dir, chapter.file, now, SAVED, '');
  return told;
}

interface Look {
  /** What the writer had saved last in the chapters. */
  saved: string[];
  losses: Loss[];
}

async function lookAt(library: Library, { dir, m }: BookRecord): Promise<Look> {
  const chapters = await countChapters(library, dir, m);
  await Promise.all(chapters.map(({ chapter: { id } }) => library.uncopied.keep(chapterPlace(m.id, id))));
  const savedIn = await lastSavedTexts(dir, m);
  const looks = await mapParallel(chapters, READ_AT_ONCE, async ({ chapter, count }) => {
    const saved = await savedIn(chapter, count.mtimeMs);
    const path = saved && chapterFile(dir, m, chapter.file);
    const disk = path && (await readChapterFile(dir, path, decodeOptions(m)).catch(() => null));
    return { saved, loss: disk ? lossOf(chapter, saved, disk.text) : undefined };
  });
  return {
    saved: looks.flatMap(({ saved }) => saved?.text ?? []),
    losses: looks.flatMap(({ loss }) => loss ?? []),
  };
}

/** Leaves out what was only corrected, or stands in another chapter by now. */
async function tell(library: Library, id: string, { saved, losses }: Look): Promise<OverwrittenData[]> {
  const { manifest, texts, dir } = await loadAllChapters(library, id);
  const now = Object.values(texts);
  const missing = newIn(
    losses.flatMap(({ paragraphs }) => paragraphs),
    now,
  );
  // What stood there all the time may be alike, and is no other version of them.
  const added = missing && newIn(now, saved);
  const gone = new Set(lostParagraphs(missing, [added]));
  const isCorrected = correctedIn(added);
  const labels = computeLabels(manifest, manifest);
  const told: OverwrittenData[] = [];
  for (const { chapter, saved, paragraphs } of losses) {
    const heading = labels.get(chapter.id)?.heading;
    const isGone = paragraphs.some((paragraph) => gone.has(paragraph) && !isCorrected(paragraph));
    if (!isGone || !heading) continue;
    // A copy gives way once the writer has its text back and goes on from it: then the next one tells what is gone.
    const path = await orMissing(relabel(dir, saved.copy, OVERWRITTEN), '');
    if (path) told.push({ what: heading, path });
  }
  return told;
}
