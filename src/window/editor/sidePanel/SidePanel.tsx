import './sidePanel.css';
import { useLayoutEffect, useSyncExternalStore } from 'react';
import { Icon } from '../../kit/Icon.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { TabPanel, Tabs } from '../../kit/Tabs.tsx';
import { useChapter } from '../chapterContext.ts';
import { type PanelTab, type PanelTabStatus, panelTabs } from './panelTabs.ts';

type OfferedTab = PanelTab & PanelTabStatus;

/** The column beside the page with the chapter's tools, or the narrow strip that brings it back. */
export function SidePanel() {
  const { panel, editor } = useChapter();
  useSyncExternalStore(panel.subscribe, panel.getView);
  // Always the same hooks in the same order: the table does not change while the program runs.
  const tabs: OfferedTab[] = panelTabs.map((tab) => ({ ...tab, ...tab.useStatus() })).filter((tab) => tab.isOffered);
  const news = tabs.filter((tab) => tab.hasNews).map((tab) => tab.id);

  // At once, so that the page does not jump aside under the writer's eyes.
  const state = panel.offered(news);
  useLayoutEffect(() => panel.offer(news), [panel, news.join()]);

  const shown = tabs.find((tab) => tab.id === state.tab) ?? tabs[0];
  const marks = state.open ? shown?.marks : undefined;
  useLayoutEffect(() => {
    const page = marks && editor.view.dom.closest('.writing'); // which stays from one chapter to the next
    if (!page) return;
    page.classList.add(marks);
    return () => page.classList.remove(marks);
  }, [marks]);

  if (!shown) return null;
  return state.open ? <OpenPanel tabs={tabs} shown={shown} /> : <Strip tabs={tabs} shown={shown} />;
}

interface PanelProps {
  tabs: readonly OfferedTab[];
  shown: OfferedTab;
}

function OpenPanel({ tabs, shown }: PanelProps) {
  const { panel } = useChapter();
  const { Body } = shown;
  const items = tabs.map(({ id, icon, label, count, isBusy }) => ({
    id,
    label,
    icon,
    isBusy,
    ...(count > 0 && { count }),
  }));
  return (
    <aside className="side" aria-label="Side panel">
      <header>
        <Tabs label="Side panel" tabs={items} chosen={shown.id} onChoose={panel.open} isTight={tabs.length > 2} />
        <button
          type="button"
          className="icon-btn small"
          title="Hide the panel (comments and feedback are kept)"
          aria-label="Hide the panel"
          onClick={panel.close}
        >
          <Icon name="chevronLeft" />
        </button>
      </header>
      <TabPanel key={shown.id} id={shown.id} className="side-body">
        <Body />
      </TabPanel>
    </aside>
  );
}

function Strip({ tabs, shown }: PanelProps) {
  const { panel } = useChapter();
  return (
    <aside className="strip" aria-label="Side panel">
      {tabs.map(({ id, icon, showTitle, count, isBusy }) => (
        <button
          key={id}
          type="button"
          className="icon-btn"
          title={showTitle}
          aria-label={count > 0 ? `${showTitle}: ${count}` : showTitle}
          aria-current={id === shown.id || undefined}
          onClick={() => panel.open(id)}
        >
          {isBusy ? <Spinner size={16} /> : <Icon name={icon} />}
          {count > 0 && <span className={`badge ${id}`}>{count > 99 ? '99+' : count}</span>}
        </button>
      ))}
    </aside>
  );
}
