import type { ReferenceNote } from '../../../shared/references/bookReferences.ts';
import type { FootItem, LayoutLine, LayoutPage, PageRole } from '../pages.ts';
import { breakLines, noteLabel, tokenize } from '../text/index.ts';
import { PageGrid } from './grid.ts';

/** What placing a text line does with the notes that its markers bring. */
export interface NotePlan {
  /** False when the line cannot go here. */
  readonly ok: boolean;
  /** The stretches of notes for this page, and those for the next. */
  readonly put: readonly FootItem[];
  readonly carry: readonly FootItem[];
  /** The note lines on the page afterwards. */
  readonly have: number;
}

/** What rounding may do to a whole number of slots. */
const TOLERANCE = 1e-6;
/** The fewest lines of a split note on each page. */
const LEAST_LINES = 2;
/** The rule above notes that begin on their page, at most. */
const SHORT_RULE = 144;
/** More pages of notes in a row than any book has. */
const MAX_NOTE_PAGES = 1000;

const slotsUp = (slots: number): number => Math.ceil(slots - TOLERANCE);

/**
 * Notes at the foot of the pages that carry their markers. A page's notes take whole slots of the grid from its text;
 * a note that does not fit is split, or its line goes on to the next page with it.
 */
export class NotePages extends PageGrid {
  /** The notes going on to the next page. */
  carry: FootItem[] = [];
  readonly noteCache = new Map<string, readonly LayoutLine[]>();

  /** Adds a page that does not go on from the text before it. */
  newPage(role: PageRole, { recto = false } = {}): LayoutPage {
    this.flushNotes();
    this.dropEmptyPage();
    // The blank belongs to what precedes it: it never becomes the first page of the main text.
    if (recto && this.pages.length % 2 === 1) this._push('blank', this.page.section);
    return this._push(role);
  }

  /** Goes on to a fresh text page. */
  continuePage(): void {
    if (this.emptyText()) this.pages.pop();
    this._push('text');
    this.takeCarry();
  }

  /** The slots that n lines of notes take from a page, with the space above them. */
  footSlots(n: number): number {
    return n === 0 ? 0 : slotsUp(((n - 1) * this.flh + this.footGap) / this.lh);
  }

  /** The slots that text can fill on a page. */
  bottom(page: LayoutPage | undefined = this.page): number {
    return this.lpp - this.footSlots(page?.footLines ?? 0);
  }

  /** The free slots of the current page. */
  remaining(): number {
    return this.bottom() - this.line;
  }

  /** Whether `body` lines of text and n lines of notes fit on a page. */
  fitsFoot(body: number, n: number, page: LayoutPage | undefined = this.page): boolean {
    return Math.max(body, page?.floor ?? 0) + this.footSlots(n) <= this.lpp;
  }

  /** How many note lines fit under `body` lines of text, within `cap` slots. */
  footRoom(body: number, cap: number = this.lpp, page: LayoutPage | undefined = this.page): number {
    const room = Math.min(cap, this.lpp - Math.max(body, page?.floor ?? 0)) * this.lh - this.footGap;
    return room < -TOLERANCE ? 0 : Math.floor(room / this.flh + TOLERANCE) + 1;
  }

  /** A note's set lines, its number before them. */
  noteLines(id: string): readonly LayoutLine[] {
    let lines = this.noteCache.get(id);
    if (!lines) {
      const note = this.refs?.notes.get(id);
      lines = note ? this.#setNote(id, note) : [];
      this.noteCache.set(id, lines);
    }
    return lines;
  }

  #setNote(id: string, note: ReferenceNote): LayoutLine[] {
    const { M, o, fs } = this;
    const label = noteLabel(note, this.markerOf?.(id) ?? note.marker);
    const paragraphs = note.paras.length > 0 ? note.paras : [[]];
    return paragraphs.flatMap((runs, at) => {
      const labelled = at === 0 ? [{ text: label, label: id }, { text: ' ' }, ...runs] : runs;
      return breakLines(tokenize(labelled, { size: fs, M, urls: true }), {
        width: this.bw,
        firstIndent: (this.indent * fs) / this.size,
        align: o.justify ? 'justify' : 'left',
        hyphenate: this.hyphenator,
        size: fs,
        M,
      });
    });
  }

  /** Plans the notes of a text line at a slot, with `have` note lines on the page already. */
  notePlan(line: LayoutLine, slot: number, have: number, carrying = false, force = false): NotePlan {
    const put: FootItem[] = [];
    const carry: FootItem[] = [];
    let lines = have;
    for (const id of line.refs ?? []) {
      if (this.refs?.notes.get(id)?.placement !== 'bottom') continue;
      const note = this.noteLines(id);
      // Notes never change their order.
      if (carrying || carry.length > 0) {
        carry.push({ id, lines: note, first: true });
        continue;
      }
      if (this.fitsFoot(slot + 1, lines + note.length)) {
        put.push({ id, lines: note, first: true });
        lines += note.length;
        continue;
      }
      const here = Math.min(this.footRoom(slot + 1) - lines, note.length - 1);
      if ((here >= LEAST_LINES && note.length - here >= LEAST_LINES) || (force && here >= 1)) {
        put.push({ id, lines: note.slice(0, here), first: true });
        carry.push({ id, lines: note.slice(here) });
        lines += here;
      } else if (force) {
        carry.push({ id, lines: note, first: true });
      } else {
        return { ok: false, put, carry, have: lines };
      }
    }
    return { ok: true, put, carry, have: lines };
  }

  /** How many of the lines from index i on fit on the current page from a slot on, with their notes. */
  fitCount(lines: readonly LayoutLine[], i: number, slot: number = this.line): number {
    let have = this.page?.footLines ?? 0;
    let carrying = this.carry.length > 0;
    let count = 0;
    while (i + count < lines.length && this.fitsFoot(slot + count + 1, have)) {
      const line = lines[i + count]!;
      if (line.refs && this.refs) {
        const plan = this.notePlan(line, slot + count, have, carrying);
        if (!plan.ok) break;
        have = plan.have;
        carrying ||= plan.carry.length > 0;
      }
      count += 1;
    }
    return count;
  }

  /** Places the notes of a text line that is being drawn at a slot. */
  addNotes(line: LayoutLine, slot: number): void {
    if (!line.refs || !this.refs) return;
    const plan = this.notePlan(line, slot, this.page.footLines ?? 0, this.carry.length > 0, true);
    for (const item of plan.put) this.putFoot(this.page, item);
    this.carry.push(...plan.carry);
  }

  putFoot(page: LayoutPage, item: FootItem): void {
    page.foot = [...(page.foot ?? []), item];
    page.footLines = (page.footLines ?? 0) + item.lines.length;
  }

  /** Gives the current page the notes going on from the one before; a `full` page keeps no room for text. */
  takeCarry(full = false): void {
    if (this.carry.length === 0) return;
    const { lpp, page } = this;
    const cap = full ? lpp : Math.max(2, lpp - Math.max(3, Math.ceil(lpp / 4)));
    const left: FootItem[] = [];
    for (const item of this.carry) {
      const room = left.length > 0 ? 0 : this.footRoom(0, cap) - (page.footLines ?? 0);
      if (room < 1) {
        left.push(item);
        continue;
      }
      const here = { ...item, lines: item.lines.slice(0, room) };
      this.putFoot(page, item.first ? here : { ...here, cont: true });
      if (item.lines.length > room) left.push({ id: item.id, lines: item.lines.slice(room) });
    }
    this.carry = left;
  }

  /** Gives the notes still going on pages of their own. */
  flushNotes(): void {
    for (let made = 0; this.carry.length > 0 && made < MAX_NOTE_PAGES; made++) {
      this._push('text');
      this.takeCarry(true);
      this.line = this.bottom();
    }
  }

  /** Turns the notes of every page into drawing operations; the last act of a layout. */
  finishFootnotes(): void {
    for (const { foot, ops } of this.pages) {
      if (!foot) continue;
      const lines = foot.flatMap((item) => item.lines);
      let y = this.baseline(this.lpp - 1) - (lines.length - 1) * this.flh;
      const rule = foot[0]?.cont ? this.bw : Math.min(this.bw / 3, SHORT_RULE);
      ops.push({ t: 'rule', x1: 0, x2: rule, y: y - 1.05 * this.fs, w: 0.5 });
      for (const line of lines) {
        this.drawPieces(line, 0, y, ops);
        y += this.flh;
      }
    }
  }
}
