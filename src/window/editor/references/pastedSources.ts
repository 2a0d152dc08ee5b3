import { Extension } from '@tiptap/core';
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { citationToMd, parseCitation } from '../../../shared/book/citations.ts';
import { canon } from '../../../shared/book/json.ts';
import { noteCitations } from '../../../shared/book/markdown/index.ts';
import type { CitationItem, Source } from '../../../shared/book/types.ts';
import { trackSave } from '../../app/flush.ts';
import { messageOf } from '../../app/request.ts';
import type { ToolChapter } from '../chapterTools.ts';
import { copiedFrom, noteCopies } from '../text/copiedFrom.ts';
import { copyOf } from './citationDraft.ts';

type Tools = Pick<ToolChapter, 'bookId' | 'request' | 'session' | 'toast'>;

/** Whether a passage that is pasted into this book may cite what another book has. */
export const isFromElsewhere = (bookId: string): boolean => (copiedFrom()?.bookId ?? bookId) !== bookId;

/** Has an editor bring the sources of a pasted passage along from the book that it was copied from. */
export function pastedSources(tools: () => Tools) {
  const handleDOMEvents = noteCopies(() => {
    const { bookId, session } = tools();
    return { bookId, sources: session.citations.getView().sources };
  });
  const transformPasted = (passage: Slice, { dragging }: EditorView) =>
    !dragging && isFromElsewhere(tools().bookId) ? bringSources(tools(), copiedFrom()!.sources, passage) : passage;
  return Extension.create({
    name: 'pastedSources',
    addProseMirrorPlugins: () => [new Plugin({ props: { handleDOMEvents, transformPasted } })],
  });
}

/** Which source of a book another book's source has become: the writer may have corrected it there since. */
const becameIn = new Map<string, string>();

/**
 * Adds what a passage cites to the book's sources, and answers the passage as this book cites it. It is saved at once, before
 * any text that the passage comes into.
 */
export function bringSources(tools: Tools, theirs: readonly Source[], passage: Slice): Slice {
  const { bookId, request, session, toast } = tools;
  const cited = citedIn(passage.content);
  const brought = theirs.filter(({ id }) => cited.has(id));
  if (!brought.length) return passage;
  const fail = (reason: string) =>
    toast(`The sources of the pasted citations could not be added to this book: ${reason}`, { kind: 'error' });
  const { citations } = session;
  const { sources: before, isRead } = citations.getView();
  if (!isRead) {
    fail('its own sources have not been read yet. Undo, and paste again.');
    return passage;
  }

  let sources = before;
  const keys = new Map<string, string>();
  for (const source of brought) {
    const content = contentOf(source);
    const origin = `${bookId} ${source.id} ${content}`;
    const became = becameIn.get(origin);
    const known = sources.find((one) => contentOf(one) === content) ?? sources.find(({ id }) => id === became);
    const own = known ?? { ...copyOf(source, sources), used: new Date().toISOString() };
    if (!known) sources = [...sources, own];
    becameIn.set(origin, own.id);
    if (own.id !== source.id) keys.set(source.id, own.id);
  }
  if (sources !== before) {
    citations.takeSources(sources);
    trackSave(request('book:sources:set', bookId, { sources: [...sources] }, { sources: [...before] })).then(
      (saved) => citations.takeSources(saved.sources),
      (error) => {
        fail(messageOf(error));
        void citations.loadSources();
      },
    );
  }
  return keys.size ? new Slice(withKeys(passage.content, keys), passage.openStart, passage.openEnd) : passage;
}

const contentOf = ({ id, modified, used, ...content }: Source): string => canon(content);

function citedIn(passage: Fragment): Set<string> {
  const keys = new Set<string>();
  passage.descendants(({ type, attrs }) => {
    const cites: CitationItem[][] =
      type.name === 'citeRef' ? [attrs.items] : type.name === 'noteRef' ? noteCitations(attrs.text) : [];
    for (const { key } of cites.flat()) keys.add(key);
  });
  return keys;
}

/** A citation in the text of a note, or a sign that only looks like one. */
const CITATION = /\\.|\[((?:\\.|[^[\]\\])+)\](?![([])/gs;

function withKeys(passage: Fragment, keys: ReadonlyMap<string, string>): Fragment {
  const rename = (items: readonly CitationItem[]) =>
    items.map((item) => ({ ...item, key: keys.get(item.key) ?? item.key }));
  const renameIn = (text: string) =>
    text.replace(CITATION, (written, inside?: string) => {
      const items = inside ? parseCitation(inside) : undefined;
      return items?.some(({ key }) => keys.has(key)) ? citationToMd(rename(items)) : written;
    });
  const renamed = (node: PmNode): PmNode => {
    const { type, attrs, marks } = node;
    if (type.name === 'citeRef') return type.create({ ...attrs, items: rename(attrs.items) }, null, marks);
    if (type.name === 'noteRef') return type.create({ ...attrs, text: renameIn(attrs.text) }, null, marks);
    return node.isLeaf ? node : node.copy(withKeys(node.content, keys));
  };
  return Fragment.from(passage.content.map(renamed));
}
