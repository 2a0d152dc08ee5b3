import type { EditorState, Transaction } from '@tiptap/pm/state';
import type { Decoration } from '@tiptap/pm/view';
import type { AiCheck, AiCheckPassage } from '../../../shared/book/types.ts';
import type { ToolChapter, WorkingTool } from '../../editor/chapterTools.ts';
import { changeLayer, highlightsAfter, highlightsOf } from '../../editor/marks/decorationLayer.ts';
import {
  checkDecorations,
  detectionLabel,
  detectionPassages,
  detectionRanges,
  pangramHighlights,
} from '../../editor/marks/detections.ts';
import type { TextLayers } from '../../editor/saving/savingTypes.ts';
import { noticeCursor } from '../../editor/text/noticeCursor.ts';
import { Viewed } from '../../kit/viewed.ts';
import { whenIdle } from '../../kit/whenIdle.ts';

interface DetectionView {
  lastCheck: AiCheck | undefined;
  /** How many passages are highlighted, and whether one of them is a human's. */
  count: number;
  hasHuman: boolean;
  /** The dialog that takes a report in is open. */
  isImporting: boolean;
}

/** A check as it is made, before its passages stand in the text. */
export type NewCheck = Omit<AiCheck, 'date' | 'passages' | 'highlighted'>;

const withPassages = (check: NewCheck, passages: AiCheckPassage[]): Omit<AiCheck, 'date'> => ({
  ...check,
  highlighted: passages.length,
  ...(passages.length && { passages }),
});

const withLayer = (state: EditorState, decorations: readonly Decoration[]): Transaction =>
  changeLayer(state.tr, pangramHighlights, { type: 'set', decorations });

/** The last check of the open chapter: its passages lie over the text and are stored as the writer's edits leave them. */
export class CheckHighlights extends Viewed<DetectionView> implements WorkingTool {
  protected readonly chapter: ToolChapter;
  protected isClosed = false;
  readonly #stopListening: () => void;
  /** The check as the open book has it. */
  #known: AiCheck | undefined;
  /** The date of the check that the highlights belong to; empty when none is known. */
  #from = '';
  /** The passages as they were last stored or laid out, and the state of the text and its highlights that has them. */
  #saved = '[]';
  #savedIn: unknown[] = [];
  /** The text is painted first, and only then are its passages looked for. */
  #isWaiting = true;
  readonly #firstFrame: number;
  /** A new check is on its way to the disk. */
  #isBusy = false;

  constructor(chapter: ToolChapter) {
    super({ lastCheck: undefined, count: 0, hasHuman: false, isImporting: false });
    this.chapter = chapter;
    const noteCount = whenIdle(() => this.#noteCount());
    chapter.editor.on('transaction', ({ transaction, appendedTransactions }) => {
      if (transaction.docChanged) this.#showFirst([transaction, ...appendedTransactions]);
      if (transaction.docChanged || transaction.getMeta(pangramHighlights)) noteCount();
    });
    this.#firstFrame = requestAnimationFrame(whenIdle(() => this.#showFirst()));
    this.#stopListening = chapter.session.subscribe(() => this.#follow());
    this.#follow();
  }

  readonly layers: TextLayers = {
    flush: () => this.saveHighlightEdits(),
    store: () => void this.saveHighlightEdits(),
    noteBeforeReload: () => {
      this.#showFirst();
      const passages = detectionPassages(this.chapter.editor.state);
      return () => this.#lay(checkDecorations(this.chapter.editor.state.doc, { passages }));
    },
  };

  /** Another computer may have checked the chapter. */
  #follow(): void {
    const { session, chapterId } = this.chapter;
    const check = session.getView().book?.aiChecks[chapterId];
    if (check === this.#known || this.#isBusy) return;
    this.#known = check;
    this.show({ lastCheck: check });
    if (!this.#isWaiting) this.#showSavedCheck();
  }

  /** `edits` have changed the text before its passages were found: they are looked for in the text before them. */
  #showFirst(edits: readonly Transaction[] = []): void {
    if (!this.#isWaiting || this.isClosed) return;
    this.#isWaiting = false;
    this.#showSavedCheck(edits);
  }

  #showSavedCheck(edits: readonly Transaction[] = []): void {
    const check = this.#known;
    if (!check || check.date === this.#from) return;
    const { state } = this.chapter.editor;
    const doc = edits[0]?.before ?? state.doc;
    const isMarked = highlightsOf(state, pangramHighlights).length > 0;
    if (check.passages?.length || isMarked) this.#lay(highlightsAfter(doc, checkDecorations(doc, check), edits));
    this.#from = check.date ?? '';
    this.#noteSaved(edits.length ? '' : JSON.stringify(detectionPassages(this.chapter.editor.state)));
  }

  #lay(decorations: readonly Decoration[]): void {
    this.#isWaiting = false;
    noticeCursor();
    const { state, view } = this.chapter.editor;
    view.dispatch(withLayer(state, decorations));
  }

  #stateNow(): unknown[] {
    const { state } = this.chapter.editor;
    return [state.doc, pangramHighlights.getState(state)];
  }

  #noteSaved(passages: string): void {
    this.#saved = passages;
    this.#savedIn = passages ? this.#stateNow() : [];
  }

  #noteCount(): void {
    const { state, isDestroyed } = this.chapter.editor;
    if (isDestroyed) return;
    const count = highlightsOf(state, pangramHighlights).length;
    if (count === this.getView().count) return;
    this.show({ count, hasHuman: detectionRanges(state).some(({ label }) => detectionLabel(label) === 'human') });
  }

  /** Lays out what a check has found, and stores it as the chapter's last one. */
  protected async applyAiCheckResult(decorations: readonly Decoration[], result: NewCheck): Promise<void> {
    this.#lay(decorations);
    const passages = detectionPassages(this.chapter.editor.state);
    const check = withPassages(result, passages);
    this.show({ lastCheck: { ...check, date: new Date().toISOString() } });
    this.#from = '';
    this.#noteSaved(JSON.stringify(passages));
    this.#isBusy = true;
    const stored = await this.#record(check);
    this.#isBusy = false;
    this.#from = stored?.date ?? '';
    if (stored) this.chapter.session.noteAiCheck(this.chapter.chapterId, stored);
  }

  /** The chapter was left while it was checked: its passages are stored as they stand in the text that was sent. */
  protected async recordFor(state: EditorState, decorations: readonly Decoration[], check: NewCheck): Promise<void> {
    const passages = detectionPassages(state.apply(withLayer(state, decorations)));
    const stored = await this.#record(withPassages(check, passages));
    if (stored) this.chapter.session.noteAiCheck(this.chapter.chapterId, stored);
  }

  #record(check: Omit<AiCheck, 'date'>): Promise<AiCheck | undefined> {
    const { bookId, chapterId, request } = this.chapter;
    return request('book:recordAiCheck', bookId, chapterId, check).catch(() => undefined);
  }

  /** Stores the highlights as the writer's edits have left them, as long as their check is still the last one. */
  async saveHighlightEdits(): Promise<void> {
    const { editor, bookId, chapterId, request, session } = this.chapter;
    if (editor.isDestroyed || !this.#from || this.#isBusy) return;
    if (this.#stateNow().every((part, at) => part === this.#savedIn[at])) return;
    const passages = detectionPassages(editor.state);
    const text = JSON.stringify(passages);
    const isSame = text === this.#saved;
    this.#noteSaved(text);
    if (isSame) return;
    try {
      const check = await request('book:saveAiHighlights', bookId, chapterId, this.#from, passages);
      if (check) session.noteAiCheck(chapterId, check);
    } catch {
      if (this.#saved === text) this.#noteSaved(''); // the next save tries again
    }
  }

  readonly clearDetections = (): void => {
    this.#lay([]);
    void this.saveHighlightEdits();
  };

  close(): void {
    this.isClosed = true;
    cancelAnimationFrame(this.#firstFrame);
    this.#stopListening();
  }
}
