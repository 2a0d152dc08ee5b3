import { Extension } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { NodeSelection, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';
import { citationToMd } from '../../../shared/book/citations.ts';
import { notePlainText } from '../../../shared/book/markdown/index.ts';
import { noteMarker } from '../../../shared/book/references/numbering.ts';
import type { CitationItem, NoteMarkers } from '../../../shared/book/types.ts';
import type { FormattedCitation } from '../../../shared/references/types.ts';

/** The formatted citations of the open chapter: null for those of which no source is in the book's list. */
export interface CitationLabels {
  /** The `citationSignature` of the text that they were made for. */
  sig: string;
  list: readonly (FormattedCitation | null)[];
  /** The same by the JSON of a citation's items, for when another citation came or went since. */
  byKey: ReadonlyMap<string, FormattedCitation | null>;
}

/** What the markers of a chapter are made from. */
export interface NumberingConfig {
  /** How many notes stand before the chapter in their series. */
  offset: number;
  markers: NoteMarkers;
  /** Numbers start again on each page, and only the PDF has pages. */
  byPage: boolean;
  cite: {
    mode: 'off' | 'note' | 'text';
    /** Notes and the notes of citations are one series. */
    shared: boolean;
    offset: number;
    tip: (items: readonly CitationItem[]) => string;
    labels: CitationLabels | null;
  };
}

interface ReferenceNumbersOptions {
  getConfig: () => Partial<NumberingConfig>;
  /** The writer wants to see a note or a citation. */
  onOpen?: (position: number, element?: Element) => void;
}

export interface PlacedNode {
  pos: number;
  node: PmNode;
}

const isReference = ({ type }: PmNode): boolean => type.name === 'noteRef' || type.name === 'citeRef';

function referencesIn(doc: PmNode): PlacedNode[] {
  const found: PlacedNode[] = [];
  doc.descendants((node, pos) => {
    if (isReference(node)) found.push({ pos, node });
  });
  return found;
}

const ofType = (doc: PmNode, name: string) => referencesIn(doc).filter(({ node }) => node.type.name === name);

/** The notes of a document in text order. */
export const noteRefsIn = (doc: PmNode): PlacedNode[] => ofType(doc, 'noteRef');

/** The citations of a document in text order. */
export const citeRefsIn = (doc: PmNode): PlacedNode[] => ofType(doc, 'citeRef');

/** Differs as soon as the citations do. */
export const citationSignature = (doc: PmNode): string =>
  citeRefsIn(doc)
    .map(({ node }) => JSON.stringify(node.attrs.items))
    .join('\n');

const MOST_TEXTS = 500;
const plainTexts = new Map<string, string>();

/** A note's text without its Markdown. Reading that for hundreds of notes would be felt with each change of one. */
function plainText(md: string): string {
  let text = plainTexts.get(md);
  if (text === undefined) {
    text = notePlainText(md);
    if (plainTexts.size > MOST_TEXTS) plainTexts.clear();
    plainTexts.set(md, text);
  }
  return text;
}

const BY_PAGE = '\n\n(Numbered by chapter here: only the PDF has pages.)';
const OFF = 'Citations are off for this book (Book details → Citations and notes): exports leave this one out.';
const MISSING = 'A source of this citation is not in the book’s list of sources. Click to choose it.';

const countFrom = (offset: unknown): number => (typeof offset === 'number' && offset > 0 ? offset : 0);

type Attributes = Record<string, string>;

/** The markers of all notes and citations, as attributes of their elements. */
function markersOf(doc: PmNode, { offset, markers, byPage, cite }: Partial<NumberingConfig>): Decoration[] {
  const ending = byPage ? BY_PAGE : '';
  const labels = cite?.labels;
  const isCurrent = labels?.sig === citationSignature(doc);
  let notes = countFrom(offset);
  let citeNotes = countFrom(cite?.offset);
  let cited = -1;

  const noteAttributes = ({ attrs }: PmNode): Attributes => {
    const marker = noteMarker(++notes, markers);
    const title = `${plainText(attrs.text) || '(empty note)'}${ending}`;
    return { 'data-marker': marker, title, role: 'doc-noteref', 'aria-label': `Note ${marker}` };
  };

  const citeAttributes = ({ attrs }: PmNode): Attributes => {
    const items: CitationItem[] = attrs.items;
    const written = citationToMd(items) || '[?]';
    const tip = cite?.tip(items) ?? '';
    const role = 'doc-biblioref';
    const asWritten = (name: string, title: string): Attributes => {
      return { 'data-label': written, class: name, title, role, 'aria-label': `Citation ${written}` };
    };
    cited++;
    if (cite?.mode === 'off') return asWritten('cite-off', `${OFF}\n${tip}`);
    if (cite?.mode === 'note') {
      const label = cite.shared ? noteMarker(++notes, markers) : noteMarker(++citeNotes);
      const title = `${tip}${ending}`;
      return { 'data-label': label, class: 'cite-note', title, role, 'aria-label': `Citation note ${label}` };
    }
    const label = isCurrent ? labels?.list[cited] : labels?.byKey.get(JSON.stringify(items));
    if (label === undefined) return asWritten('cite-pending', tip);
    if (label === null) return asWritten('cite-missing', MISSING);
    if (!label.text) return asWritten('cite-text', tip); // it prints nothing, and can be clicked all the same
    const name = label.sup ? 'cite-sup' : 'cite-text';
    return { 'data-label': label.text, class: name, title: tip, role, 'aria-label': `Citation ${label.text}` };
  };

  return referencesIn(doc).map(({ pos, node }) =>
    Decoration.node(
      pos,
      pos + node.nodeSize,
      node.type.name === 'noteRef' ? noteAttributes(node) : citeAttributes(node),
    ),
  );
}

function hasReference(doc: PmNode, from: number, to: number): boolean {
  let isFound = false;
  doc.nodesBetween(from, to, (node) => {
    isFound ||= isReference(node);
    return !isFound;
  });
  return isFound;
}

/** Whether an edit took a note or a citation away, or brought one. All others only move the markers. */
export const touchesReferences = ({ steps, docs, doc }: Transaction): boolean =>
  steps.some((step, at) => {
    let isTouched = false;
    step.getMap().forEach((from, to, newFrom, newTo) => {
      isTouched ||= hasReference(docs[at]!, from, to) || hasReference(docs[at + 1] ?? doc, newFrom, newTo);
    });
    return isTouched;
  });

/** A transaction with this mark has all markers made anew. */
export const refNumbers = new PluginKey<DecorationSet>('refNumbers');

/** Draws the marker of every note and citation, and opens them. */
export const referenceNumbers = Extension.create<ReferenceNumbersOptions>({
  name: 'referenceNumbers',

  addOptions: () => ({ getConfig: () => ({}) }),

  addKeyboardShortcuts() {
    return {
      Enter: () => {
        const { selection } = this.editor.state;
        const { onOpen } = this.options;
        if (!onOpen || !(selection instanceof NodeSelection) || !isReference(selection.node)) return false;
        onOpen(selection.from);
        return true;
      },
    };
  },

  addProseMirrorPlugins() {
    const { getConfig, onOpen } = this.options;
    const make = (doc: PmNode) => DecorationSet.create(doc, markersOf(doc, getConfig()));
    const open = (
      _view: EditorView,
      _pos: number,
      node: PmNode,
      position: number,
      { target }: MouseEvent,
      isDirect: boolean,
    ): boolean => {
      if (isDirect && isReference(node)) onOpen?.(position, target instanceof Element ? target : undefined);
      return false; // the editor selects it as well
    };
    return [
      new Plugin<DecorationSet>({
        key: refNumbers,
        state: {
          init: (_config, { doc }) => make(doc),
          apply(tr, markers) {
            if (tr.getMeta(refNumbers) !== undefined || (tr.docChanged && touchesReferences(tr))) return make(tr.doc);
            return tr.docChanged ? markers.map(tr.mapping, tr.doc) : markers;
          },
        },
        props: {
          decorations: (state) => refNumbers.getState(state),
          handleClickOn: open,
          handleDoubleClickOn: open,
        },
      }),
    ];
  },
});
