import { useSyncExternalStore } from 'react';
import { later } from '../../app/later.ts';
import { useChapter } from '../chapterContext.ts';
import type { PanelTab } from '../sidePanel/panelTabs.ts';
import { castTool } from './castTool.ts';
import { countPeople } from './namedPeople.ts';
import { useOpenCharacters } from './useOpenCharacters.ts';
import { useWritingCast } from './useWritingCast.ts';

/** What the cast adds to the screen of a chapter. */

export const castTab: PanelTab = {
  id: 'cast',
  icon: 'users',
  label: 'Characters',
  showTitle: 'Show the characters in this chapter',
  marks: 'show-cast',
  useStatus() {
    const { session, toolOf } = useChapter();
    const chapterCast = toolOf(castTool);
    const { found } = useSyncExternalStore(chapterCast.subscribe, chapterCast.getView);
    return { isOffered: useWritingCast(session, false) !== null, count: countPeople(found) };
  },
  Body: later(async () => (await import('./CastTab.tsx')).CastTab),
};

const CharacterCard = later(async () => (await import('./CharacterCard.tsx')).CharacterCard);

export function NameCard() {
  const { session, toolOf } = useChapter();
  const { cards } = toolOf(castTool);
  const { card } = useSyncExternalStore(cards.subscribe, cards.getView);
  const cast = useWritingCast(session, false);
  const openCharacters = useOpenCharacters();
  if (!cast || !card) return null;
  const open = (id: string) => {
    cards.hide();
    void openCharacters(id);
  };
  return (
    <CharacterCard
      cast={cast}
      card={card}
      onOpen={open}
      onEnter={cards.enter}
      onLeave={cards.leave}
      onClose={cards.hide}
    />
  );
}
