import type { Editor } from '@tiptap/core';
import type { Transaction } from '@tiptap/pm/state';
import { Pause } from '../../kit/pause.ts';
import type { ChapterMisspellings } from './misspellings.ts';
import { underline } from './spellingLayers.ts';

/** After the first frame of the chapter, which need not wait for them. */
const FIRST_MS = 30;
/** After the last key. */
const DELAY_MS = 1500;
/** Who types on without a pause sees their misspellings all the same. */
const LONGEST_WAIT_MS = 4000;

/** Underlines the misspelled words of a chapter while it is written, but never the one that is being typed. */
export class Underlines {
  readonly #editor: Editor;
  readonly #known: () => ChapterMisspellings | undefined;
  #isOn = true;
  readonly #pause = new Pause(() => void this.#look());
  /** When the text was changed first since the last look at it. */
  #waitingSince: number | undefined;
  /** Where the writer types. */
  #caret: number | undefined;
  readonly #firstFrame: number;

  constructor(editor: Editor, known: () => ChapterMisspellings | undefined) {
    this.#editor = editor;
    this.#known = known;
    editor.on('transaction', this.#follow);
    this.#firstFrame = requestAnimationFrame(() => this.#schedule(FIRST_MS));
  }

  /** The writer's setting. */
  turn(isOn: boolean): void {
    if (isOn === this.#isOn) return;
    this.#isOn = isOn;
    this.recheck();
  }

  /** Other words are misspelled now. */
  recheck(): void {
    this.#caret = undefined;
    this.#schedule(0);
  }

  readonly #follow = ({ transaction }: { transaction: Transaction }): void => {
    const { empty, head } = this.#editor.state.selection;
    if (transaction.docChanged) this.#caret = empty ? head : undefined;
    else if (this.#caret !== undefined && head !== this.#caret) this.#caret = undefined;
    else return;
    this.#schedule(DELAY_MS);
  };

  #schedule(wait: number): void {
    this.#waitingSince ??= performance.now();
    const longest = this.#waitingSince + LONGEST_WAIT_MS - performance.now();
    this.#pause.begin(Math.max(0, Math.min(wait, longest)));
  }

  async #look(): Promise<void> {
    this.#waitingSince = undefined;
    const known = this.#isOn ? this.#known() : undefined;
    const found = await known?.documentMisspellings(() => this.#editor.state.doc).catch(() => undefined); // the tab says why
    if (this.#editor.isDestroyed || known !== (this.#isOn ? this.#known() : undefined)) return;
    const caret = this.#caret ?? -1;
    underline(
      this.#editor,
      (found ?? []).filter(({ from, to }) => caret < from || caret > to),
    );
  }

  close(): void {
    cancelAnimationFrame(this.#firstFrame);
    this.#pause.cancel();
    this.#editor.off('transaction', this.#follow);
  }
}
