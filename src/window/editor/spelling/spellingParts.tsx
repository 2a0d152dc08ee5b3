import './spelling.css';
import { useEffect, useEffectEvent, useSyncExternalStore } from 'react';
import { useApp } from '../../app/context.ts';
import { later } from '../../app/later.ts';
import { onSeriesChange } from '../../app/seriesChanges.ts';
import { useIpcEvent } from '../../app/useIpcEvent.ts';
import { Icon } from '../../kit/Icon.tsx';
import { isModalOpen } from '../../kit/modals.ts';
import { useChapter } from '../chapterContext.ts';
import type { PanelTab } from '../sidePanel/panelTabs.ts';
import { SpellingMenu } from './SpellingMenu.tsx';
import { spellingTool } from './spellingTool.ts';

/** What the spell check adds to the screen of a chapter. */

export const spellingTab: PanelTab = {
  id: 'spell',
  icon: 'spellCheck',
  label: 'Spelling',
  showTitle: 'Check spelling (F7)',
  useStatus() {
    const spelling = useChapter().toolOf(spellingTool);
    return { isOffered: true, count: useSyncExternalStore(spelling.subscribe, () => spelling.getView().count) };
  },
  Body: later(async () => (await import('./SpellingPanel.tsx')).SpellingPanel),
};

export function SpellingButton() {
  const { panel, toolOf } = useChapter();
  const isShown = useSyncExternalStore(panel.subscribe, () => panel.getView().open && panel.getView().tab === 'spell');
  return (
    <button
      type="button"
      className="icon-btn small"
      title="Check spelling (F7)"
      aria-label="Check spelling"
      aria-pressed={isShown}
      onClick={toolOf(spellingTool).toggleTab}
    >
      <Icon name="spellCheck" />
    </button>
  );
}

/** The spelling menu, and what the check has to know of the world outside the text. */
export function SpellingLayer() {
  const { session, toolOf } = useChapter();
  const spelling = toolOf(spellingTool);
  const { menu } = useSyncExternalStore(spelling.subscribe, spelling.getView);
  const isOn = useApp().settings.spellAsYouType !== false;
  useEffect(() => spelling.underlines.turn(isOn), [spelling, isOn]);

  useIpcEvent('characters:changed', ({ scope, files }) => {
    if (scope.kind === 'series' && files.includes('.spelling.json')) void session.spelling.reload();
  });
  useEffect(() => onSeriesChange(() => void session.spelling.reload()), [session]);
  const takeKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'F7' || event.ctrlKey || event.altKey || event.metaKey || event.shiftKey || isModalOpen()) return;
    event.preventDefault();
    spelling.call();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => takeKey(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);

  if (!menu) return null;
  return (
    <SpellingMenu
      {...menu}
      onPick={(suggestion) => spelling.spellMenuAction(menu, { replaceWith: suggestion })}
      onIgnore={() => spelling.spellMenuAction(menu, 'ignore')}
      onIgnoreAll={() => spelling.spellMenuAction(menu, 'ignoreAll')}
      onAdd={() => spelling.spellMenuAction(menu, 'add')}
      onClose={spelling.closeMenu}
    />
  );
}
