import type { ComponentType } from 'react';
import { AiBars } from '../ai/AiBars.tsx';
import { AiDialogs, BarSwitches, DetectionLegend, DetectionVerdict, ReviewMark } from '../ai/aiParts.tsx';
import { NameCard } from './cast/castParts.tsx';
import { CommentButton, OpenCommentsLink } from './comments/commentParts.tsx';
import { CiteButton, NoteButton, ReferenceLayers } from './references/referenceParts.tsx';
import { FindBar, FindButton } from './search/FindBar.tsx';
import { SpellingButton, SpellingLayer } from './spelling/spellingParts.tsx';

type Parts<Props = object> = readonly ComponentType<Props>[];

/**
 * Where a chapter's screen takes in what is built apart from it, each place in its fixed order. A part finds its chapter
 * with `useChapter`, and decides itself whether it shows anything.
 */
interface HostedParts {
  /** In the toolbar, from left to right: what is attached to the text, what searches it, what shows more bars. */
  textTools: Parts;
  searchTools: Parts;
  barSwitches: Parts;
  /** Rows under the toolbar. */
  bars: Parts;
  /** In the line at the bottom, after the counts and before the book's total. */
  textStatus: Parts;
  /** In the line at the bottom, after that and right before the book's total. */
  textJudgement: Parts;
  /** In a chapter's row of the rail: how work on it stands. The chapter need not be the open one. */
  chapterMarks: Parts<{ bookId: string; chapterId: string }>;
  /** Pop-overs and dialogs of the text. */
  layers: Parts;
}

export const hostedParts: HostedParts = {
  textTools: [CommentButton, CiteButton, NoteButton],
  searchTools: [FindButton, SpellingButton],
  barSwitches: [BarSwitches],
  bars: [AiBars, FindBar],
  textStatus: [OpenCommentsLink],
  textJudgement: [DetectionLegend, DetectionVerdict],
  chapterMarks: [ReviewMark],
  layers: [SpellingLayer, ReferenceLayers, NameCard, AiDialogs],
};
