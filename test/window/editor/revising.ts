import { closeHistory } from '@tiptap/pm/history';
import type { StickyNote } from '../../../src/shared/book/types.ts';
import { commentsOf } from '../../../src/window/editor/comments/bookComments.ts';
import { commentRanges } from '../../../src/window/editor/comments/commentLayer.ts';
import { commentsTool } from '../../../src/window/editor/comments/commentsTool.ts';
import type { Range } from '../../../src/window/editor/marks/anchors.ts';
import { liveText, openChapter } from '../../../src/window/editor/openChapter.ts';
import { docToMarkdown } from '../../../src/window/editor/text/toMarkdown.ts';

const oneLine = (text: string) => text.replaceAll(/\s+/g, ' ');

type ChapterId = 'one' | 'two';

let books = 0;

/** Two chapters with comments, one of them open, in the hands of a writer who revises them. */
export class Revising {
  readonly texts: Record<ChapterId, string>;
  readonly comments: ReturnType<typeof commentsOf>;
  readonly clipboard = new DataTransfer();
  readonly #bookId = `book ${books++}`;
  #open: ReturnType<typeof openChapter> | undefined;
  chapterId: ChapterId = 'one';

  constructor(texts: Record<ChapterId, string>, notes: Record<ChapterId, StickyNote[]>) {
    this.texts = texts;
    const disk: Record<string, unknown> = notes;
    const request = async (channel: string, _book: string, chapter: string, sent: unknown) => {
      if (channel === 'book:notes:get') return structuredClone(disk);
      await new Promise((done) => setTimeout(done));
      disk[chapter] = structuredClone(sent);
      return sent;
    };
    this.comments = commentsOf({ bookId: this.#bookId, request: request as never });
  }

  get editor() {
    return this.#open!.editor;
  }

  get cards() {
    return this.#open!.toolOf(commentsTool);
  }

  get doc() {
    return this.editor.state.doc;
  }

  get other(): ChapterId {
    return this.chapterId === 'one' ? 'two' : 'one';
  }

  async enter(chapterId: ChapterId): Promise<void> {
    if (this.#open) {
      this.texts[this.chapterId] = docToMarkdown(this.doc);
      await this.cards.layers.flush?.();
      this.#open.close();
    } else await this.comments.load();
    const desk = document.body.appendChild(document.createElement('div'));
    desk.className = 'desk';
    this.chapterId = chapterId;
    this.#open = openChapter({
      element: desk,
      session: { comments: this.comments, typesOn() {} } as never,
      tools: [commentsTool],
      bookId: this.#bookId,
      chapterId,
      initialMd: this.texts[chapterId],
      autoFocus: false,
      smartQuotes: true,
      figureContext: () => ({}),
      figureView: null,
      chapterLabel: () => '',
      autosaveSeconds: () => 600,
      onSaved: () => {},
      onCounts: () => {},
      toast: () => '',
      copyText: async () => {},
      request: (async () => ({})) as never,
    });
    while (!this.cards.getView().isLaid) await new Promise((done) => setTimeout(done, 5));
  }

  /** Where the passages of the open chapter are, by their comments. */
  passages(): Map<string, Range> {
    return commentRanges(this.editor.state);
  }

  /** What the comments of the open chapter are on, by their ids. */
  commented(): Record<string, string> {
    return Object.fromEntries(
      [...this.passages()].map(([id, { from, to }]) => [id, this.doc.textBetween(from, to, '|')]),
    );
  }

  select(from: number, to = from): void {
    this.editor.commands.setTextSelection({ from, to });
  }

  cut = () => this.#send(new ClipboardEvent('cut', { clipboardData: this.clipboard, bubbles: true, cancelable: true }));
  paste = () =>
    this.#send(new ClipboardEvent('paste', { clipboardData: this.clipboard, bubbles: true, cancelable: true }));

  #send(event: Event): void {
    this.editor.view.dom.dispatchEvent(event);
  }

  /** Letter by letter; a line feed is Enter, and "<" is Backspace. */
  type(text: string): void {
    const { view } = this.editor;
    for (const letter of text) {
      const { tr, selection } = view.state;
      const { from, to, empty } = selection;
      const typed = () => view.state.tr.insertText(letter, from, to).scrollIntoView();
      const key = { '\n': 'Enter', '<': 'Backspace' }[letter];
      const event = new KeyboardEvent('keydown', { key: key ?? letter });
      const isHandled = view.someProp(key ? 'handleKeyDown' : 'handleTextInput', (handle) =>
        key
          ? (handle as (...args: unknown[]) => unknown)(view, event)
          : (handle as (...args: unknown[]) => unknown)(view, from, to, letter, typed),
      );
      if (isHandled) continue;
      if (key) view.dispatch((empty ? tr.delete(from - 1, from) : tr.deleteSelection()).scrollIntoView());
      else view.dispatch(typed());
    }
  }

  /** What comes next is a step to undo by itself. */
  pause(): void {
    this.editor.view.dispatch(closeHistory(this.editor.state.tr));
  }

  undo = () => this.editor.commands.undo();
  redo = () => this.editor.commands.redo();

  /** Another program writes the open chapter. */
  takeIn(md: string): void {
    const layOver = this.cards.layers.noteBeforeReload?.();
    liveText(this.editor).replaceWith(md);
    layOver?.();
  }
}

const COMMENTS = 300;
// Each passage stands between "; " and its number. Its own words stand everywhere.
const PASSAGES = ['and', 'He', 'the sea', 'and then he', 'saw', 'nobody there'];
const SENTENCES = ['He said so', 'The rain went on', 'Nobody came; not she', 'And the sea was calm', 'Then he saw it'];
const END = 'That was nearly all there is to say of those days.\n';
const NUMBERED = /; ([^;()]*?) *\((\d+)\)/g;

/**
 * Revises two chapters with three hundred comments at random, and answers the first fault with what led to it: a comment that
 * is in no chapter or in both, that is on other words than its own, or on none though these are there.
 */
export async function reviseForAMonth(steps: number, chances: readonly number[]): Promise<string[]> {
  let drawn = 0;
  const below = (end: number) => Math.floor(chances[drawn++ % chances.length]! * end);
  const oneOf = <Item>(items: readonly Item[]): Item => items[below(items.length)]!;

  const texts = { one: '', two: '' };
  const places: { id: string; chapter: ChapterId; from: number; to: number }[] = [];
  for (let n = 0; n < COMMENTS; n++) {
    const chapter = n < COMMENTS / 2 ? 'one' : 'two';
    texts[chapter] += `${oneOf(SENTENCES)}; `;
    const from = texts[chapter].length;
    texts[chapter] += oneOf(PASSAGES);
    places.push({ id: `n${n}`, chapter, from, to: texts[chapter].length });
    texts[chapter] += ` (${n}) ${oneOf(PASSAGES)}.${n % 3 === 2 ? '\n\n' : ' '}`;
  }
  const notes: Record<ChapterId, StickyNote[]> = { one: [], two: [] };
  for (const { id, chapter, from, to } of places) {
    const text = `${texts[chapter]}${END}`;
    const [prefix, suffix] = [text.slice(Math.max(0, from - 40), from), text.slice(to, to + 40)].map(oneLine);
    const comment = { id, quote: text.slice(from, to), prefix: prefix!, suffix: suffix!, text: 'Why?' };
    notes[chapter].push({ ...comment, color: 'yellow', resolved: false, created: '', updated: '', resolvedAt: '' });
  }
  for (const chapter of ['one', 'two'] as const) texts[chapter] += END;
  const desk = new Revising(texts, notes);
  await desk.enter('one');

  const bookText = () => desk.doc.textContent + desk.texts[desk.other];
  const sentences = (): Range[] => {
    const found: Range[] = [];
    desk.doc.descendants((node, pos) => {
      for (const { 0: text, index } of node.text?.matchAll(/[^.;]+; [^;()]*\(\d+\)[^.]*\. ?/g) ?? [])
        found.push({ from: pos + index, to: pos + index + text.length });
    });
    return found;
  };
  const goSomewhere = () => {
    const sentence = oneOf(sentences());
    desk.select(sentence ? oneOf([sentence.from, sentence.to]) : 1);
  };
  const rewritten = (md: string): string => {
    const paragraphs = md.trimEnd().split('\n\n');
    const at = below(paragraphs.length);
    const [gone, come] = oneOf([
      [0, 'Their new line, and the sea.'],
      [1, paragraphs[at]!.replace('He said so', 'He told them')],
    ] as const);
    return `${paragraphs.toSpliced(at, gone, come).join('\n\n')}\n`;
  };
  const deeds: Record<string, () => unknown> = {
    typeOver() {
      const passage = oneOf([...desk.passages().values()]);
      if (!passage) return;
      desk.select(passage.from, passage.to);
      desk.type(oneOf([...PASSAGES, 'so<and', 'x<the sea']));
    },
    typeElsewhere() {
      goSomewhere();
      desk.type('Oh. ');
    },
    cut() {
      deeds.paste!(); // what was cut before is not to be lost
      const all = sentences();
      const first = below(all.length);
      const last = Math.min(all.length - 1, first + below(oneOf([3, 12])));
      if (!all[first]) return;
      desk.select(all[first].from, all[last]!.to);
      desk.cut();
    },
    paste() {
      const numbers = desk.clipboard.getData('text/plain').match(/\(\d+\)/g) ?? [];
      if (!numbers.length || numbers.some((number) => bookText().includes(number))) return; // nobody wants it twice
      goSomewhere();
      desk.paste();
    },
    cutAndPaste() {
      deeds.cut!();
      deeds.paste!();
    },
    divide() {
      goSomewhere();
      desk.type('\n');
    },
    join() {
      const blocks: number[] = [];
      desk.doc.forEach((_block, pos) => void blocks.push(pos + 1));
      desk.select(oneOf(blocks.slice(1)) ?? 1);
      if (desk.editor.state.selection.from > 1) desk.type('<');
    },
    undo() {
      for (let times = below(4); times >= 0; times--) desk.undo();
    },
    redo() {
      for (let times = below(3); times >= 0; times--) desk.redo();
    },
    /** Through the middle of passages, which leaves parts of them. */
    tearAndUndo() {
      desk.pause();
      const whole = desk.doc;
      const at = 1 + below(whole.content.size - 60);
      desk.select(at, at + below(50));
      oneOf([desk.cut, () => desk.type('<'), () => desk.type('so')])();
      const torn = desk.doc;
      while (!desk.doc.eq(whole) && desk.undo());
      while (!desk.doc.eq(torn) && desk.redo());
      while (!desk.doc.eq(whole) && desk.undo());
      deeds.typeElsewhere!(); // or a later redo tears it again
    },
    otherProgram: () => desk.takeIn(rewritten(docToMarkdown(desk.doc))),
    /** Before the chapter is open again. */
    otherProgramElsewhere() {
      desk.texts[desk.other] = rewritten(desk.texts[desk.other]);
    },
    turn: () => desk.enter(desk.other),
    colour() {
      const comment = oneOf(desk.cards.getView().list);
      if (comment) desk.cards.change(comment.id, { color: oneOf(['yellow', 'blue']) });
    },
  };

  /** Passages that stood twice: when the one with the comment is cut, the other one stays without. */
  const doubled = new Set<string>();
  const look = (): string[] => {
    const faults: string[] = [];
    const passages = desk.passages();
    const standing = new Map<string, string[]>();
    desk.doc.descendants((node, pos) => {
      for (const { 1: words, 2: n, index } of node.text?.matchAll(NUMBERED) ?? [])
        standing.set(`n${n}`, [...(standing.get(`n${n}`) ?? []), `${pos + index + 2} ${words}`]);
    });
    const lists = (['one', 'two'] as const).map(
      (id) =>
        new Set(
          desk.comments
            .of(id)
            .getView()
            .list.map(({ id }) => id),
        ),
    );
    for (let n = 0; n < COMMENTS; n++) {
      const id = `n${n}`;
      const homes = lists.filter((list) => list.has(id)).length;
      if (homes !== 1) faults.push(`${id} is in ${homes} chapters`);
      const range = passages.get(id);
      const on = range && `${range.from} ${desk.doc.textBetween(range.from, range.to, '|')}`;
      const here = (standing.get(id) ?? []).filter((place) => !place.endsWith(' '));
      if (here.length + Number(desk.texts[desk.other].includes(`(${n})`)) > 1) doubled.add(id);
      if (on ? !here.includes(on) : here.length && !doubled.has(id)) faults.push(`${id} is on ${on}, not on ${here}`);
    }
    return faults;
  };

  const usual = ['typeOver', 'cutAndPaste', 'undo', 'turn'];
  const story: string[] = [];
  for (let step = 0; step < steps; step++) {
    const name = oneOf([...usual, ...Object.keys(deeds)]);
    story.push(`${step}: ${name} in ${desk.chapterId}`);
    if (below(2)) desk.pause();
    await deeds[name]!();
    while (desk.comments.isUnsaved()) await desk.comments.flush();
    const faults = look();
    if (faults.length) return [...story.slice(-8), ...faults.slice(0, 10)];
  }
  return [];
}
