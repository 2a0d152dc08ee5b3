import type { BookSession } from '../bookSession.ts';
import { findMatches } from './expressions.ts';
import type { BookSearchResults } from './findState.ts';
import { blocksOf } from './novelText.ts';
import { otherTextsIn } from './otherTexts.ts';
import { type BlockMatch, matchSnippet, type SearchOptions, type Snippet } from './pattern.ts';

const SNIPPETS = 3;

const countOf = (matches: readonly unknown[][]): number => matches.reduce((sum, { length }) => sum + length, 0);

/** The first few matches with the words around them. */
export const firstSnippets = (places: readonly { text: string; match: BlockMatch }[]): Snippet[] =>
  places.slice(0, SNIPPETS).map(({ text, match }) => matchSnippet(text, match.at, match.length));

/** Looks through the whole book: the open chapter as it is in the editor, the others as they are on disk. */
export async function searchBook(
  session: BookSession,
  query: string,
  options: SearchOptions,
): Promise<BookSearchResults> {
  const { chapters, titles, unread } = await session.novel.read();
  const results: BookSearchResults['results'][number][] = [];
  const elsewhere = { notes: 0, captions: 0, titles: countOf(await findMatches(titles, query, options)) };
  for (const chapter of chapters) {
    const live = session.liveEditor(chapter.id);
    const blocks = live ? blocksOf(live.editor.state.doc) : chapter.blocks;
    const { notes, captions } = live ? otherTextsIn(live.editor.state.doc) : chapter.otherTexts;
    const found = await findMatches([...blocks, ...notes, ...captions], query, options);
    const matches = found.slice(0, blocks.length);
    elsewhere.notes += countOf(found.slice(blocks.length, blocks.length + notes.length));
    elsewhere.captions += countOf(found.slice(blocks.length + notes.length));
    const count = countOf(matches);
    const places = matches.flatMap((found, at) => found.map((match) => ({ text: blocks[at]!, match })));
    const unkept = live ? !live.isDirty() && chapter.isUnkept : chapter.isUnkept;
    results.push({ id: chapter.id, label: chapter.name, count, snips: firstSnippets(places), unkept });
  }
  return { results, elsewhere, order: chapters.map(({ id }) => id), unread };
}
