import './cast.css';
import { useEffect, useEffectEvent, useRef } from 'react';
import { useEscape } from '../../kit/escape.ts';
import { Icon } from '../../kit/Icon.tsx';
import type { LoadedCast } from './bookCast.ts';
import type { NameBox, ShownCard } from './nameCards.ts';
import { cardFacts } from './personFacts.ts';
import { CardFacts, CardHeader } from './personParts.tsx';

const MOST_PEOPLE = 3;
/** Room that is kept for a card, in pixels. */
const WIDTH = 356;
const HEIGHT = 340;

interface CharacterCardProps {
  cast: LoadedCast;
  card: ShownCard;
  onOpen: (id: string) => void;
  onEnter: () => void;
  onLeave: () => void;
  onClose: () => void;
}

/** From the name, and from the edge of the window. */
const GAP = 6;
const MARGIN = 8;

/** Below the name where there is room, or where there is none above it either: then the card is as high as it can be. */
function cardPosition({ left, top, bottom }: NameBox) {
  const x = Math.max(MARGIN, Math.min(left, innerWidth - WIDTH));
  const isBelow = bottom + HEIGHT < innerHeight || top < HEIGHT;
  if (!isBelow) return { left: x, bottom: innerHeight - top + GAP };
  return { left: x, top: bottom + GAP, maxHeight: Math.min(HEIGHT - GAP, innerHeight - bottom - GAP - MARGIN) };
}

/** Who stands behind a name of the text that the pointer is on. */
export function CharacterCard({ cast, card, onOpen, onEnter, onLeave, onClose }: CharacterCardProps) {
  useEscape(true, onClose);
  const element = useRef<HTMLDivElement>(null);
  const scroll = useEffectEvent(({ target }: Event) => {
    if (!element.current?.contains(target as Node)) onClose(); // its name has moved on
  });
  useEffect(() => {
    const ending = new AbortController();
    window.addEventListener('scroll', (event) => scroll(event), { capture: true, signal: ending.signal });
    return () => ending.abort();
  }, []);
  const people = card.ids.flatMap((id) => cast.byId.get(id) ?? []).slice(0, MOST_PEOPLE);
  if (!people.length) return null;
  return (
    <div
      ref={element}
      className="pop card"
      role="dialog"
      aria-label={people.map(({ name }) => name).join(', ')}
      style={cardPosition(card.at)}
      onMouseEnter={onEnter}
      onMouseLeave={onLeave}
    >
      {people.map((person) => (
        <div key={person.id} className="body person">
          <CardHeader cast={cast} person={person} />
          <CardFacts facts={cardFacts(cast, person)} />
          <button type="button" className="link" onClick={() => onOpen(person.id)}>
            Open entry
            <Icon name="chevronRight" size={14} />
          </button>
        </div>
      ))}
    </div>
  );
}
