import { useMemo, useState } from 'react';
import type { NameCount } from '../../../shared/characters/names.ts';
import { countOf } from '../../app/format.ts';
import { ipcInvoke } from '../../app/request.ts';
import { Select } from '../../kit/Field.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { onSingle } from '../../kit/onSingle.ts';
import { useToast } from '../../kit/toast.ts';
import type { LoadedCast } from './bookCast.ts';
import { addAlias, addPerson, listAgain, setAside } from './castChanges.ts';

const SHOWN_AT_FIRST = 12;
const ALIAS_OF = { id: '', label: 'Alias of…' };

interface NewNamesProps {
  cast: LoadedCast;
  names: readonly NameCount[];
  /** Something is being changed: one thing at a time. */
  isBusy: boolean;
  /** Changes the cast, which is read anew then. */
  act: (action: () => Promise<unknown>) => Promise<void>;
}

/** Names that nobody has: somebody new, another name of somebody, or nobody at all. */
export function NewNames({ cast, names, isBusy, act }: NewNamesProps) {
  const [showsAll, setShowsAll] = useState(false);
  /** The name that the pointer or the focus is on: only there everybody of the cast is offered. */
  const [inHand, setInHand] = useState<string>();
  const toast = useToast();
  const people = useMemo(
    () => cast.characters.map(({ id, name }) => ({ id, label: name })).sort((a, b) => a.label.localeCompare(b.label)),
    [cast],
  );
  const add = async (name: string) => {
    await addPerson(ipcInvoke, cast, name);
    toast(`${name} is in the character list now.`, { kind: 'success' });
  };

  const shown = showsAll ? names : names.slice(0, SHOWN_AT_FIRST);
  return (
    <section>
      {names.length > 0 && (
        <>
          <h2 className="caption">Names not in the list</h2>
          <p className="caption">Capitalized names in this chapter that no entry has. Some may be places or things.</p>
          <ul className="new-names">
            {shown.map(({ name, count }) => (
              <li key={name} onPointerEnter={() => setInHand(name)} onFocus={() => setInHand(name)}>
                <span className="cut" title={`${count}× in this chapter`}>
                  {name}
                </span>
                <button
                  type="button"
                  className="btn quiet small"
                  title={`Add ${name} to the characters`}
                  disabled={isBusy}
                  onClick={onSingle(() => void act(() => add(name)))}
                >
                  <Icon name="plus" size={14} />
                  Add
                </button>
                {people.length > 0 && (
                  <Select
                    className="btn quiet small"
                    aria-label={`Add ${name} as another name of`}
                    value=""
                    options={name === inHand ? [ALIAS_OF, ...people] : [ALIAS_OF]}
                    disabled={isBusy}
                    onChange={(id) => void act(() => addAlias(ipcInvoke, cast, id, name))}
                  />
                )}
                <button
                  type="button"
                  className="icon-btn small"
                  title="Not a character: stop listing it"
                  aria-label={`Not a character: stop listing ${name}`}
                  disabled={isBusy}
                  onClick={onSingle(() => void act(() => setAside(ipcInvoke, cast, name)))}
                >
                  <Icon name="x" size={14} />
                </button>
              </li>
            ))}
          </ul>
          {shown.length < names.length && (
            <button type="button" className="link small" onClick={() => setShowsAll(true)}>
              Show {names.length - shown.length} more
            </button>
          )}
        </>
      )}
      {cast.ignored.length > 0 && <SetAside cast={cast} isBusy={isBusy} act={act} />}
    </section>
  );
}

function SetAside({ cast, isBusy, act }: Omit<NewNamesProps, 'names'>) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button type="button" className="fold" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <Icon name="chevronRight" size={14} />
        {countOf(cast.ignored.length, 'name')} set aside
      </button>
      {isOpen && (
        <ul className="new-names">
          {cast.ignored.map((name) => (
            <li key={name}>
              <span className="cut">{name}</span>
              <button
                type="button"
                className="btn quiet small"
                aria-label={`List ${name} again`}
                disabled={isBusy}
                onClick={() => act(() => listAgain(ipcInvoke, cast, name))}
              >
                List again
              </button>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
