import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';

/** What a page's storage holds; one that is full or switched off throws. */
let stored: Record<string, string> = {};
Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => stored[key] ?? null,
    setItem: (key: string, value: string) => {
      if (stored.full) throw new Error('QuotaExceededError');
      stored[key] = value;
    },
  },
});
const { ChapterPanel, SidePanelMemory } = await import('../../../src/window/editor/sidePanel/panelState.ts');

beforeEach(() => {
  stored = {};
});

const start = (tab?: string) => {
  if (tab) stored['ml-side-panel'] = tab;
  return new SidePanelMemory();
};

test('a new start opens on the tab used last, but for a spelling check that is long over', () => {
  for (const [tab, shown] of [
    [undefined, 'notes'],
    ['{"tab":"cast"}', 'cast'],
    ['{"tab":"spell"}', 'notes'],
    ['no JSON', 'notes'],
    ['null', 'notes'],
  ] as const)
    assert.deepEqual(new ChapterPanel('b', 'c', start(tab)).getView(), { open: false, tab: shown });
});

test('the panel opens by itself where there is something to show, until the writer has set it there', () => {
  const memory = start('{"tab":"cast"}');
  const panel = new ChapterPanel('b', 'one', memory);
  panel.offer([]);
  assert.equal(panel.getView().open, false);
  panel.offer(['notes']);
  assert.deepEqual(panel.getView(), { open: true, tab: 'notes' });
  assert.equal(memory.lastTab, 'cast', 'no choice of the writer’s');
  panel.close();

  const again = new ChapterPanel('b', 'one', memory);
  again.offer(['notes']);
  assert.equal(again.getView().open, false);
  again.open('ai');
  const other = new ChapterPanel('b', 'two', memory);
  other.offer(['notes', 'ai']);
  assert.deepEqual(other.getView(), { open: true, tab: 'ai' }, 'with both, the tab used last');
});

test('without storage the last tab holds until the window closes', () => {
  const memory = start();
  stored.full = 'yes';
  new ChapterPanel('b', 'one', memory).open('spell');
  assert.equal(new ChapterPanel('b', 'two', memory).getView().tab, 'spell');
});
