import { Viewed } from '../../kit/viewed.ts';

/** The side panel's tabs, in their order. */
const PANEL_TABS = ['notes', 'ai', 'cast', 'spell'] as const;
export type PanelTabId = (typeof PANEL_TABS)[number];

/** How the side panel stands beside one chapter. */
interface SidePanelState {
  open: boolean;
  tab: PanelTabId;
}

const STORED_AS = 'ml-side-panel';

/** What outlives a chapter's editor: the tab used last anywhere, and how the writer left the panel of each chapter. */
export class SidePanelMemory {
  #lastTab: PanelTabId | undefined;
  readonly #states = new Map<string, SidePanelState>();

  /** A new start opens on the comments rather than on a spelling check that is long over. */
  get lastTab(): PanelTabId {
    if (!this.#lastTab) {
      const stored = readTab();
      this.#lastTab = stored === 'ai' || stored === 'cast' ? stored : 'notes';
    }
    return this.#lastTab;
  }

  stateOf(chapter: string): SidePanelState | undefined {
    return this.#states.get(chapter);
  }

  note(chapter: string, state: SidePanelState): void {
    this.#states.set(chapter, state);
    this.#lastTab = state.tab;
    try {
      localStorage.setItem(STORED_AS, JSON.stringify({ tab: state.tab }));
    } catch {} // then it holds until the window closes
  }
}

function readTab(): unknown {
  try {
    return JSON.parse(localStorage.getItem(STORED_AS) ?? '{}')?.tab;
  } catch {
    return undefined;
  }
}

const sidePanelMemory = new SidePanelMemory();

/** The side panel of one open chapter. */
export class ChapterPanel extends Viewed<SidePanelState> {
  readonly #memory: SidePanelMemory;
  readonly #chapter: string;

  constructor(bookId: string, chapterId: string, memory: SidePanelMemory = sidePanelMemory) {
    const chapter = `${bookId}:${chapterId}`;
    super(memory.stateOf(chapter) ?? { open: false, tab: memory.lastTab });
    this.#memory = memory;
    this.#chapter = chapter;
  }

  #set(state: SidePanelState): void {
    this.#memory.note(this.#chapter, state);
    this.show(state);
  }

  readonly open = (tab: PanelTabId = this.getView().tab): void => this.#set({ open: true, tab });

  readonly close = (): void => this.#set({ ...this.getView(), open: false });

  /**
   * How the panel stands when some tabs have something to show of this chapter. It opens by itself, unless the writer has
   * set it here before; that is no choice of theirs, so it is not remembered.
   */
  offered(tabs: readonly PanelTabId[]): SidePanelState {
    const state = this.getView();
    if (!tabs.length || state.open || this.#memory.stateOf(this.#chapter)) return state;
    return { open: true, tab: tabs.length > 1 ? this.#memory.lastTab : tabs[0]! };
  }

  offer(tabs: readonly PanelTabId[]): void {
    const state = this.offered(tabs);
    if (state !== this.getView()) this.show(state);
  }
}
