import type { ComponentType } from 'react';

/** Where a chapter's screen takes in what is built apart from it. Each part finds its chapter with `useChapter`. */
interface HostedParts {
  /** In the toolbar, from left to right: what is attached to the text, what searches it, what shows more bars. */
  TextTools: ComponentType;
  SearchTools: ComponentType;
  BarSwitches: ComponentType;
  /** Rows under the toolbar. */
  Bars: ComponentType;
  /** Beside the page. */
  SidePanel: ComponentType;
  /** In the line at the bottom, after the counts and before the book's total. */
  TextStatus: ComponentType;
  /** In a chapter's row of the rail: how work on it stands. The chapter need not be the open one. */
  ChapterMarks: ComponentType<{ bookId: string; chapterId: string }>;
  /** Pop-overs and dialogs of the text. */
  Layers: ComponentType;
}

/** The parts that stand. */
export const hostedParts: Partial<HostedParts> = {};
