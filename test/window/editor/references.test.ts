import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Node as PmNode } from '@tiptap/pm/model';
import { EditorState } from '@tiptap/pm/state';
import type { Decoration } from '@tiptap/pm/view';
import type { CitationItem, Source } from '../../../src/shared/book/types.ts';
import { BookCitations } from '../../../src/window/editor/references/bookCitations.ts';
import { CitationDraft } from '../../../src/window/editor/references/citationDraft.ts';
import { citationTip } from '../../../src/window/editor/references/citationTip.ts';
import { bringSources } from '../../../src/window/editor/references/pastedSources.ts';
import {
  citationSignature,
  type NumberingConfig,
  referenceNumbers,
  refNumbers,
} from '../../../src/window/editor/references/referenceNumbers.ts';
import { chapterSchema } from '../../../src/window/editor/text/schema.ts';
import type { ChooseOptions } from '../../../src/window/kit/dialogService.ts';

const schema = chapterSchema();
const note = (text: string) => schema.node('noteRef', { text });
const item = (key: string, suffix = ''): CitationItem => ({ key, prefix: '', suffix, suppressAuthor: false });
const cite = (key: string) => schema.node('citeRef', { items: [item(key)] });
const docOf = (...content: PmNode[]) => schema.node('doc', null, [schema.node('paragraph', null, content)]);

/** The editor's state of a document, with the markers as text: their number or label, and their class. */
function open(doc: PmNode, config: Partial<NumberingConfig>) {
  const extension = referenceNumbers.configure({ getConfig: () => config });
  const plugins = extension.config.addProseMirrorPlugins!.call({ options: extension.options } as never);
  return EditorState.create({ doc, plugins });
}
const markers = (state: EditorState) =>
  (refNumbers.getState(state)!.find() as (Decoration & { type: { attrs: Record<string, string> } })[])
    .sort((a, b) => a.from - b.from)
    .map(({ type: { attrs } }) => `${attrs['data-marker'] ?? attrs['data-label']} ${attrs.class ?? ''}`.trim());

const inNotes = (shared: boolean): NumberingConfig['cite'] => ({
  ...{ mode: 'note', shared, offset: 3, tip: () => '', labels: null },
});

test('markers count on from the chapters before, together or apart', () => {
  const doc = docOf(note('One'), cite('a'), note(''), cite('b'));
  const shared = open(doc, { offset: 25, markers: 'letters', cite: inNotes(true) });
  assert.deepEqual(markers(shared), ['z', 'aa cite-note', 'bb', 'cc cite-note']);
  const apart = open(doc, { offset: 7, cite: inNotes(false) });
  assert.deepEqual(markers(apart), ['8', '4 cite-note', '9', '5 cite-note']);
  assert.deepEqual(markers(apart.apply(apart.tr.insertText('x', 1))), markers(apart), 'typing only moves them');
  assert.deepEqual(markers(apart.apply(apart.tr.delete(1, 2))), ['4 cite-note', '8', '5 cite-note']);
});

test('citations keep the labels that are known until new ones are made', () => {
  const doc = docOf(cite('a'), cite('b'), cite('quiet'));
  const label = (text: string) => ({ text, html: text, sup: false });
  const list = [label('(A)'), null, label('')];
  const byKey = new Map(['a', 'b', 'quiet'].map((key, at) => [JSON.stringify([item(key)]), list[at]!]));
  const labels = { sig: citationSignature(doc), list, byKey };
  const config = { cite: { mode: 'text' as const, shared: false, offset: 0, tip: () => '', labels } };
  const state = open(doc, config);
  const known = ['(A) cite-text', '[@b] cite-missing', '[@quiet] cite-text'];
  assert.deepEqual(markers(state), known);
  assert.deepEqual(markers(state.apply(state.tr.insert(1, cite('c')))), ['[@c] cite-pending', ...known]);
  assert.deepEqual(markers(open(doc, { cite: { ...config.cite, mode: 'off' } }))[0], '[@a] cite-off');
});

const smith: Source = { id: 'smith2010', type: 'book', title: 'The Weir', author: [{ family: 'Smith' }] };

test('the tooltip names the sources and the places in them', () => {
  const items = [item('smith2010', ', vol. 2, chaps. 3-4'), item('gone')];
  assert.equal(citationTip(items, [smith]), 'Smith, The Weir, vol. 2, chap. 3-4\nNot in the book’s sources: gone');
});

function draftOf(items: CitationItem[] | undefined, answer: string | null = null) {
  const asked: string[] = [];
  const disk = { sources: [smith] as Source[] };
  const draft = new CitationDraft({
    items,
    sources: [smith],
    uses: new Map([['smith2010', 2]]),
    choose: async <Id extends string>({ options, message }: ChooseOptions<Id>) => {
      asked.push(`${message} ${options[0]!.label}`);
      return answer as Id | null;
    },
    readSources: async () => disk.sources,
  });
  return { draft, disk, asked };
}

test('a source cited elsewhere changes there only when the writer says so', async () => {
  const change = { ...smith, title: 'The Old Weir' };
  const back = draftOf([item('smith2010')]);
  back.draft.changeSource(change);
  assert.equal(await back.draft.settle(), undefined);
  assert.deepEqual(back.asked, [
    'Smith, The Weir is also cited in 2 other places in this book. Change it everywhere (3 citations)',
  ]);

  const { draft } = draftOf([item('smith2010')], 'new');
  draft.changeSource(change);
  const settled = await draft.settle();
  assert.deepEqual(settled!.items, [item('smith')]);
  assert.deepEqual(
    settled!.sources.map(({ id, title, used }) => [id, title, Boolean(used)]),
    [
      ['smith2010', 'The Weir', false],
      ['smith', 'The Old Weir', true],
    ],
  );
});

test('new sources get keys that no other work has, here or on disk', async () => {
  const { draft, disk } = draftOf(undefined);
  assert.equal(await draft.settle(), undefined);
  assert.match(draft.getView().error, /^Choose a source/);
  const jones = { id: 'jones', type: 'book', title: 'Mills' };
  draft.copy(jones);
  for (const title of ['One', 'Two']) {
    draft.addItem();
    draft.addSource();
    assert.equal(await draft.settle(), undefined);
    draft.changeSource({ ...draft.sourceOf(draft.currentItem())!, title, author: [{ family: 'Varnock' }] });
  }
  disk.sources = [smith, { ...jones, title: 'Another work' }, { id: 'varnock', type: 'book', title: 'Theirs' }];
  const settled = await draft.settle();
  assert.deepEqual(
    settled!.items.map(({ key }) => key),
    ['mills', 'varnockb', 'varnockc'],
  );
  assert.deepEqual(settled!.base, [smith]);

  // The chapter had changed, and the dialog stays open: nothing is added twice.
  const saved = [...disk.sources, ...settled!.sources.filter(({ id }) => id !== 'smith2010')];
  draft.saved(settled!, saved);
  disk.sources = saved;
  const again = await draft.settle();
  assert.deepEqual(again!.items, settled!.items);
  assert.deepEqual(
    again!.sources.map(({ id }) => id),
    saved.map(({ id }) => id),
  );
});

test('a pasted passage brings its sources along, and cites no other work', () => {
  const weir = { ...smith, title: 'Another Weir' };
  const jones = { id: 'jones', type: 'book', title: 'Mills' };
  const citations = new BookCitations({ bookId: 'b', request: async () => ({}) as never });
  const told: string[] = [];
  const stored: string[][] = [];
  const tools = {
    bookId: 'b',
    session: { citations } as never,
    toast: (message: string) => `${told.push(message)}`,
    request: (async (_channel: string, _book: string, data: { sources: Source[] }) => {
      stored.push(data.sources.map(({ id, title }) => `${id} ${title}`));
      return data;
    }) as never,
  };
  const text = 'See [@smith2010, p. 3; @jones], and \\[@smith2010].';
  const passage = docOf(cite('smith2010'), note(text), cite('gone')).slice(1);
  const paste = () => {
    const cited: string[] = [];
    bringSources(tools, [weir, jones, { ...jones, id: 'uncited' }], passage).content.descendants(({ attrs }) => {
      if (attrs.items) cited.push(attrs.items[0].key);
      if (attrs.text) cited.push(attrs.text);
    });
    return cited;
  };

  assert.equal(paste()[0], 'smith2010', 'as long as the keys of this book are not known');
  assert.match(told.join(), /could not be added/);
  citations.takeSources([smith]);
  const renamed = ['smith', 'See [@smith, p. 3; @jones], and \\[@smith2010].', 'gone'];
  assert.deepEqual(paste(), renamed);
  assert.deepEqual(paste(), renamed, 'nothing comes twice');
  const corrected = citations.getView().sources.map((source) => ({ ...source, publisher: 'Quay' }));
  citations.takeSources(corrected);
  assert.deepEqual(paste(), renamed, 'nor does what the writer has corrected since');
  assert.deepEqual(stored, [['smith2010 The Weir', 'smith Another Weir', 'jones Mills']]);
});
