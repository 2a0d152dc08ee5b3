import type { EditorState, Transaction } from '@tiptap/pm/state';
import type { Decoration } from '@tiptap/pm/view';
import type { PangramReport } from '../../../shared/ai/pangramReport.ts';
import { matchPangramReport, type PangramMismatch } from '../../../shared/ai/reportText.ts';
import type { AiFailure, Detection } from '../../../shared/ai/types.ts';
import { countWords } from '../../../shared/book/markdown/index.ts';
import type { AiCheck } from '../../../shared/book/types.ts';
import type { ChapterTool } from '../../editor/chapterTools.ts';
import type { Range } from '../../editor/marks/anchors.ts';
import {
  detectionDecoration,
  detectionsOutside,
  type Judgement,
  pangramHighlightsLayer,
} from '../../editor/marks/detections.ts';
import { docTextMap } from '../../editor/text/textMap.ts';
import { answered } from '../failure.ts';
import { nameOfLeftChapter } from '../nameOfLeftChapter.ts';
import { editorRuns } from '../review/editorRuns.ts';
import type { DetectorChoice } from '../useAi.ts';
import { CheckHighlights, type NewCheck } from './checkHighlights.ts';
import { highlightSummary, percentText, resultText } from './checkTexts.ts';
import { windowsToRanges } from './windowsToRanges.ts';

const FEWEST_WORDS = 5;
const NOTICE = 9000;
const LONG_NOTICE = 12_000;

/** The text as detectors get it: without the marks of notes and citations. */
const plainTextMap = (doc: EditorState['doc'], { from, to }: Range = { from: 0, to: doc.content.size }) =>
  docTextMap(doc, from, to, { markers: false });

const decorationsOf = (ranges: readonly (Range & Judgement)[]): Decoration[] =>
  ranges.map((range) => detectionDecoration(range.from, range.to, range));

/** What was sent to a detector. */
interface Sent {
  detector: DetectorChoice;
  scope: AiCheck['scope'];
  /** The editor as it was then, with the range that was sent. */
  state: EditorState;
  range: Range;
  text: string;
}

/** Has detectors judge the open chapter, and takes in what the website says of it. */
class ChapterDetection extends CheckHighlights {
  readonly startImport = (): void => this.show({ isImporting: true });

  readonly stopImport = (): void => this.show({ isImporting: false });

  /** The chapter's text as detectors get it. */
  readonly text = (): string => plainTextMap(this.chapter.editor.state.doc).text;

  /** Checks the chapter, or what is selected. It goes on when the writer turns to another chapter. */
  async runAiCheck(detector: DetectorChoice, scope: AiCheck['scope']): Promise<void> {
    const { editor, bookId, chapterId, request, toast } = this.chapter;
    const { state } = editor;
    const { doc, selection } = state;
    if (scope === 'selection' && selection.empty) {
      toast('Select the text to check, or switch the scope to “Whole chapter”.', { kind: 'info' });
      return;
    }
    const { from, to } = scope === 'selection' ? selection : { from: 0, to: doc.content.size };
    const { text } = plainTextMap(doc, { from, to });
    if (countWords(text) < FEWEST_WORDS) {
      toast('Select a longer passage (at least a few sentences) to analyze.', { kind: 'info' });
      return;
    }
    const sent: Sent = { detector, scope, state, range: { from, to }, text };
    editorRuns.countRunningCheck(bookId, chapterId, 1);
    const rangeNow = this.#followRange(sent.range);
    const answer = await answered(request('detector:check', { detector: detector.id, text }));
    const range = rangeNow();
    editorRuns.countRunningCheck(bookId, chapterId, -1);
    if (!answer.ok) this.#tellFailure(answer, detector);
    else if (this.isClosed) await this.#keepFor(sent, answer);
    else this.#take(sent, answer, range);
  }

  /** Keeps a range on its words while the writer types. The answer ends that and says where it is. */
  #followRange({ from, to }: Range): () => Range {
    const { editor } = this.chapter;
    const follow = ({ transaction, appendedTransactions }: Applied) => {
      for (const { mapping } of [transaction, ...appendedTransactions]) {
        from = mapping.map(from, 1);
        to = Math.max(from, mapping.map(to, -1));
      }
    };
    editor.on('transaction', follow);
    return () => {
      editor.off('transaction', follow);
      return { from, to };
    };
  }

  #tellFailure({ error: { kind, message } }: AiFailure, { label: name }: DetectorChoice): void {
    if (kind === 'cancelled') return;
    const why = kind === 'quota' ? `${name}: out of credits` : `${name} check failed`;
    const left = this.isClosed && nameOfLeftChapter(this.chapter);
    this.chapter.toast(message, { kind: 'error', title: left ? `${name} check failed (${left})` : why });
  }

  /** The chapter is open: what was found lies over it, beside what was found before in the rest of it. */
  #take(sent: Sent, answer: Detection, range: Range): void {
    const { found, all } = placeIn(this.chapter.editor.state, sent, answer, range);
    void this.applyAiCheckResult(all, checkOf(sent, answer));
    this.chapter.toast(`${resultText(answer.summary)}. ${highlightSummary(found)}`, {
      kind: found.length ? 'info' : 'success',
      title: [sent.detector.label, answer.summary.headline].filter(Boolean).join(': '),
      timeout: NOTICE,
    });
  }

  /** The chapter was left meanwhile. */
  async #keepFor(sent: Sent, answer: Detection): Promise<void> {
    const { all } = placeIn(sent.state, sent, answer, sent.range);
    await this.recordFor(sent.state, all, checkOf(sent, answer));
    const left = nameOfLeftChapter(this.chapter);
    if (!left) return;
    const { aiPercent, humanPercent } = answer.summary;
    const more = all.length ? ' Open the chapter to see the highlighted passages.' : '';
    this.chapter.toast(`${left}: AI-generated ${percentText(aiPercent)}, human ${percentText(humanPercent)}.${more}`, {
      kind: 'info',
      title: `${sent.detector.label} check finished`,
      timeout: LONG_NOTICE,
    });
  }

  /** Lays a report over the chapter, if it was made for this very text. */
  readonly importPangramReport = (report: Extract<PangramReport, { ok: true }>): { ok: true } | PangramMismatch => {
    const map = plainTextMap(this.chapter.editor.state.doc);
    const match = matchPangramReport(map.text, report.segments);
    if (!match.ok) return match;
    const name = 'Pangram report';
    const found = windowsToRanges(match.windows, map, { checked: map.text, changed: false, name });
    const { headline, words: _, version, reportDate, reportId, ...shares } = report.summary;
    void this.applyAiCheckResult(decorationsOf(found), {
      detector: 'pangram',
      detectorName: name,
      source: 'report',
      ...shares,
      metric: 'share',
      scope: 'chapter',
      words: countWords(map.text),
      ...(version && { version }),
      ...(reportDate && { reportDate }),
      ...(reportId && { reportId }),
    });
    const { aiPercent, assistedPercent, humanPercent } = shares;
    this.chapter.toast(
      `AI-generated ${aiPercent}%, AI-assisted ${assistedPercent}%, human ${humanPercent}%. ${highlightSummary(found)}`,
      { kind: 'info', title: [name, headline].filter(Boolean).join(': '), timeout: NOTICE },
    );
    return { ok: true };
  };
}

interface Applied {
  transaction: Transaction;
  appendedTransactions: Transaction[];
}

function checkOf({ detector, scope, text }: Sent, { summary }: Detection): NewCheck {
  const { headline: _, ...shares } = summary;
  return { detector: detector.id, detectorName: detector.label, ...shares, scope, words: countWords(text) };
}

/** Where the passages stand in a text; with them, for a check of a part, what was found before in the rest. */
function placeIn(state: EditorState, { detector, scope, state: { doc }, text }: Sent, answer: Detection, range: Range) {
  const isPart = scope === 'selection';
  const map = plainTextMap(state.doc, isPart ? range : undefined);
  const changed = state.doc !== doc;
  const found = windowsToRanges(answer.windows, map, { checked: text, changed, name: detector.label });
  const rest = isPart ? detectionsOutside(state, range.from, range.to) : [];
  return { found, all: [...rest, ...decorationsOf(found)] };
}

/** AI-text detection over the open chapter. */
export const detectionTool: ChapterTool<ChapterDetection> = {
  extensions: () => [pangramHighlightsLayer],
  open: (chapter) => new ChapterDetection(chapter),
};
