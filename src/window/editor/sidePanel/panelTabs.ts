import type { ComponentType } from 'react';
import { reviewTab } from '../../ai/aiParts.tsx';
import type { IconName } from '../../kit/icons.ts';
import { castTab } from '../cast/castParts.tsx';
import { commentsTab } from '../comments/commentParts.tsx';
import { spellingTab } from '../spelling/spellingParts.tsx';
import type { PanelTabId } from './panelState.ts';

/** How a tab stands for the open chapter. */
export interface PanelTabStatus {
  isOffered: boolean;
  /** What waits there for the writer. */
  count: number;
  isBusy?: boolean;
  /** It has something to show of this chapter, for which the panel opens by itself. */
  hasNews?: boolean;
}

/** One tab of the side panel. The panel itself knows none of them. */
export interface PanelTab {
  id: PanelTabId;
  icon: IconName;
  label: string;
  /** The tooltip of its button while the panel is hidden. */
  showTitle: string;
  /** The page gets this class while the tab is shown, and with it the tab's marks in the text. */
  marks?: string;
  /** A hook; it draws anew only when something in its answer changes. */
  useStatus: () => PanelTabStatus;
  /** Fetched when it is first shown. */
  Body: ComponentType;
}

/** The tabs that stand, in the order of `PANEL_TABS`. */
export const panelTabs: readonly PanelTab[] = [commentsTab, reviewTab, castTab, spellingTab];
