import type { CastPerson, LoadedCast } from './bookCast.ts';
import { IMPORTANCE_LABELS, roleOf } from './personFacts.ts';
import { CardFacts, CardHeader } from './personParts.tsx';

interface NamedRowProps {
  cast: LoadedCast;
  person: CastPerson;
  count: number;
  isOpen: boolean;
  onToggle: () => void;
  onNext: () => void;
  onOpen: () => void;
}

/** Somebody whom the chapter names; open, with all that is known of them. */
export function NamedRow({ cast, person, count, isOpen, onToggle, onNext, onOpen }: NamedRowProps) {
  const importance = IMPORTANCE_LABELS[person.importance];
  const role = !isOpen && roleOf(person);
  return (
    <div className={isOpen ? 'named open' : 'named'}>
      <button type="button" className="pick" aria-expanded={isOpen} onClick={onToggle}>
        <i
          className={`dot importance ${person.importance}`}
          {...(importance && { role: 'img', 'aria-label': importance, title: importance })}
        />
        <span className="gap">
          {person.name}
          {role && <small className="caption">{role}</small>}
        </span>
        <span className="count" title="Times named in this chapter">
          {count}×
        </span>
      </button>
      {isOpen && (
        <div className="person">
          <CardHeader cast={cast} person={person} />
          <CardFacts facts={person.facts} />
          <div className="row">
            <button type="button" className="btn small" onClick={onNext}>
              Next mention
            </button>
            <button type="button" className="btn quiet small" onClick={onOpen}>
              Open entry
            </button>
          </div>
        </div>
      )}
    </div>
  );
}
