import { type Editor, Extension } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { Mapping } from '@tiptap/pm/transform';
import { same } from '../../../shared/book/json.ts';
import { bookLanguage } from '../../../shared/book/languages.ts';
import { type ReferencePlan, referencePlan } from '../../../shared/book/references/settings.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { messageOf } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';
import { whenIdle } from '../../kit/whenIdle.ts';
import { documentRefs } from '../../references/documentRefs.ts';
import type { ChapterTool, ToolChapter, WorkingTool } from '../chapterTools.ts';
import { noticeCursor } from '../text/noticeCursor.ts';
import type { ToFormat } from './chapterFormatting.ts';
import { type ChapterPlace, chapterPlace } from './chapterPlace.ts';
import { citationTip } from './citationTip.ts';
import { isFromElsewhere, pastedSources } from './pastedSources.ts';
import {
  type CitationLabels,
  citationSignature,
  citeRefsIn,
  type NumberingConfig,
  type PlacedNode,
  referenceNumbers,
  refNumbers,
  touchesReferences,
} from './referenceNumbers.ts';

type ReferenceType = 'noteRef' | 'citeRef';

/** Where a marker stands in the window. */
export interface MarkerBox {
  left: number;
  top: number;
  bottom: number;
}

/** A note or citation that the writer looks at. */
export interface ShownReference extends PlacedNode {
  /** As it is drawn. */
  marker: string;
  at: MarkerBox;
}

/** A note or citation that the writer makes or changes in a dialog. */
export interface EditedReference {
  type: ReferenceType;
  /** Its place in the text at that moment; `placeOf` knows where that is now. */
  pos: number;
  /** The text at that moment. */
  doc: PmNode;
  /** What stands there; nothing yet for a new one. */
  node?: PmNode;
  marker: string;
}

interface ReferencesView {
  plan: ReferencePlan;
  shown?: ShownReference | undefined;
  edited?: EditedReference | undefined;
}

const LABEL_DELAY_MS = 150;

const START = {
  noteRef: {
    isOn: ({ notes }: ReferencePlan) => notes.on,
    off: 'Notes are off for this book. Turn them on in Book details → Citations and notes.',
    noPlace: 'Put the cursor in the text where the note goes, then choose Note.',
  },
  citeRef: {
    isOn: ({ citations }: ReferencePlan) => citations.on,
    off: 'Citations are off for this book. Turn them on in Book details → Citations and notes.',
    noPlace: 'Put the cursor in the text where the citation goes, then choose Cite.',
  },
} as const;

/** The notes and citations of the open chapter: their markers, and which of them the writer looks at or edits. */
export class OpenReferences extends Viewed<ReferencesView> implements WorkingTool {
  readonly chapter: ToolChapter;
  readonly #stopListening: (() => void)[];
  #manifest: Manifest | undefined;
  #place: ChapterPlace | undefined;
  #labels: CitationLabels | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #formatting = new AbortController();
  /** What has become of the text since a dialog was opened: another program may write while the writer does. */
  #changes = new Mapping();

  constructor(chapter: ToolChapter) {
    super({ plan: referencePlan(chapter.session.getView().book?.manifest.references) });
    this.chapter = chapter;
    const { session, editor } = chapter;
    this.#stopListening = [
      session.subscribe(() => this.#followRecord()),
      session.citations.subscribe(whenIdle(() => this.#renumber())),
    ];
    editor.on('transaction', ({ transaction, appendedTransactions }) => {
      if (!transaction.docChanged) return;
      const { shown, edited } = this.getView();
      if (shown) this.hide();
      if (edited)
        for (const { mapping } of [transaction, ...appendedTransactions]) this.#changes.appendMapping(mapping);
      if (touchesReferences(transaction)) this.#followText();
    });
  }

  start(): void {
    if (isFromElsewhere(this.chapter.bookId)) this.chapter.session.citations.want();
    this.#followRecord();
    this.#followText();
  }

  get #editor(): Editor {
    return this.chapter.editor;
  }

  /** The record of the book may be another one. */
  #followRecord(): void {
    const manifest = this.chapter.session.getView().book?.manifest;
    if (!manifest || manifest === this.#manifest) return;
    this.#manifest = manifest;
    const plan = referencePlan(manifest.references);
    if (!same(plan, this.getView().plan)) this.show({ plan });
    if (plan.citations.on || plan.notes.on) this.chapter.session.citations.want();
    this.#renumber();
  }

  /** Notes or citations came or went, or there are some. */
  #followText(): void {
    if (citationSignature(this.#editor.state.doc)) this.chapter.session.citations.want();
    this.#formatSoon();
  }

  #renumber(): void {
    if (!this.#manifest || this.#editor.isDestroyed) return;
    const { refs } = this.chapter.session.citations.getView();
    this.#place = chapterPlace(this.#manifest, this.chapter.chapterId, this.getView().plan, refs);
    this.drawMarkers();
    this.#formatSoon();
  }

  /** Has all markers drawn anew. It is no edit, and nothing to undo. */
  drawMarkers(): void {
    noticeCursor();
    const { state, view } = this.#editor;
    if (refNumbers.getState(state)?.find(undefined, undefined).length)
      view.dispatch(state.tr.setMeta(refNumbers, true).setMeta('addToHistory', false));
  }

  /** What the markers are made from. */
  readonly numbering = (): Partial<NumberingConfig> => {
    const { plan } = this.getView();
    const { citations, notes, shared } = plan;
    const { sources } = this.chapter.session.citations.getView();
    return {
      offset: this.#place?.noteOffset ?? 0,
      markers: notes.markers,
      byPage: notes.numbering === 'page',
      cite: {
        mode: !citations.on ? 'off' : citations.group === 'note' ? 'note' : 'text',
        shared,
        offset: this.#place?.citeOffset ?? 0,
        tip: (items) => citationTip(items, sources),
        labels: this.#labels,
      },
    };
  };

  /** What the chapter's citations are formatted from, as all of it is now. */
  toFormat(): ToFormat | undefined {
    if (!this.#place) return undefined;
    const { sources } = this.chapter.session.citations.getView();
    const lang = bookLanguage(this.#manifest);
    return { doc: this.#editor.state.doc, plan: this.getView().plan, lang, sources, place: this.#place };
  }

  #formatSoon(): void {
    clearTimeout(this.#timer);
    this.#formatting.abort();
    this.#formatting = new AbortController();
    const { signal } = this.#formatting;
    const format = whenIdle(() => void this.#format(signal));
    const { citations } = this.getView().plan;
    if (!citations.on || citations.group === 'note') this.#labels = null;
    if (citations.on) this.#timer = setTimeout(format, LABEL_DELAY_MS);
  }

  async #format(signal: AbortSignal): Promise<void> {
    const chapter = this.toFormat();
    if (!chapter || signal.aborted) return;
    const { doc, plan } = chapter;
    try {
      const { formatLabels, warmUp } = await import('./chapterFormatting.ts');
      const cited = citeRefsIn(doc);
      if (plan.citations.group === 'note' || !cited.length) {
        await warmUp(chapter);
        return;
      }
      const { cites } = await formatLabels(chapter, signal);
      if (signal.aborted) return;
      const byKey = new Map(cited.map(({ node }, at) => [JSON.stringify(node.attrs.items), cites[at] ?? null]));
      this.#labels = { sig: citationSignature(doc), list: cites, byKey };
      whenIdle(() => !signal.aborted && this.drawMarkers())();
    } catch (error) {
      if (!signal.aborted) console.warn('[citations]', messageOf(error));
    }
  }

  /** Shows what a marker stands for; `element` is what the writer pressed. */
  readonly openRefPopover = (pos: number, element?: Element): void => {
    const { state, view } = this.#editor;
    const node = state.doc.nodeAt(pos);
    if (node?.type.name !== 'noteRef' && node?.type.name !== 'citeRef') return;
    const pressed = element?.closest<HTMLElement>('.note-ref, .cite-ref') ?? view.nodeDOM(pos);
    const marker = pressed instanceof HTMLElement ? pressed : undefined;
    const { left, top, bottom } = marker?.getBoundingClientRect() ?? view.coordsAtPos(pos);
    const { marker: number, label } = marker?.dataset ?? {};
    this.show({ shown: { pos, node, marker: number ?? label ?? '', at: { left, top, bottom } } });
  };

  readonly hide = (): void => this.show({ shown: undefined });

  readonly startNote = (): void => this.#start('noteRef');
  readonly startCitation = (): void => this.#start('citeRef');

  #start(type: ReferenceType): void {
    const { isOn, off, noPlace } = START[type];
    const { doc, selection } = this.#editor.state;
    if (!isOn(this.getView().plan)) this.chapter.toast(off, { kind: 'info' });
    else if (!selection.$to.parent.isTextblock) this.chapter.toast(noPlace, { kind: 'info' });
    else this.#open({ type, pos: selection.to, doc, marker: '' });
  }

  /** From the pop-over to the dialog. */
  readonly edit = ({ pos, node, marker }: ShownReference): void => {
    const type = node.type.name as ReferenceType;
    this.#open({ type, pos, node, marker, doc: this.#editor.state.doc });
  };

  #open(edited: EditedReference): void {
    this.#changes = new Mapping();
    this.show({ shown: undefined, edited });
  }

  /** Where the note or citation of the open dialog stands or goes now; nothing when its place is gone. */
  placeOf({ pos, node }: EditedReference): number | undefined {
    const now = this.#changes.mapResult(pos, node ? 1 : -1);
    return (node ? now.deletedAfter : now.deletedAcross) ? undefined : now.pos;
  }

  readonly closeDialog = (): void => {
    this.show({ edited: undefined });
    this.goOn();
  };

  /** Back to the text, where the writer was. */
  readonly goOn = (): void => this.#editor.view.focus();

  close(): void {
    clearTimeout(this.#timer);
    this.#formatting.abort();
    for (const stop of this.#stopListening) stop();
    this.chapter.session.citations.noteRefs(this.chapter.chapterId, documentRefs(this.#editor.state.doc));
  }
}

/** The notes and citations in the text of the open chapter. */
export const referencesTool: ChapterTool<OpenReferences> = {
  extensions: (references) => [
    // The editor is made before the tool is at work.
    referenceNumbers.configure({
      getConfig: () => (references() as OpenReferences | undefined)?.numbering() ?? {},
      onOpen: (pos, element) => references().openRefPopover(pos, element),
    }),
    pastedSources(() => references().chapter),
    Extension.create({
      name: 'referenceKeys',
      addKeyboardShortcuts: () => ({
        'Mod-Alt-n': () => {
          references().startNote();
          return true;
        },
        'Mod-Alt-c': () => {
          references().startCitation();
          return true;
        },
      }),
    }),
  ],
  open: (chapter) => new OpenReferences(chapter),
};
