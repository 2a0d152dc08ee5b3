import { useSyncExternalStore } from 'react';
import type { PortraitInfo } from '../../../shared/characters/answers.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import { Icon } from '../../kit/Icon.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { portraitUrl } from '../portraitUrl.ts';
import type { PortraitDesk } from './portraitDesk.ts';

interface PortraitFrameProps {
  desk: PortraitDesk;
  scope: SetScope;
  name: string;
  /** The portrait that is kept. */
  stored: PortraitInfo | undefined;
}

/** The picture in hand, else the one that is kept; and the way to a picture from a file. */
export function PortraitFrame({ desk, scope, name, stored }: PortraitFrameProps) {
  const { book, busy, shown } = useSyncExternalStore(desk.subscribe, desk.getView);
  const picture = shown?.url ?? (stored && portraitUrl(scope, stored));
  return (
    <div>
      {busy === 'make' ? (
        <span className="portrait wait" role="status">
          <Spinner size={18} />
          <span className="caption">Drawing… this can take a minute.</span>
        </span>
      ) : picture ? (
        <span className="portrait">
          <img src={picture} alt={`${name}, ${book ? `for ${book}` : 'main'} portrait`} />
        </span>
      ) : (
        <span className="portrait wait">
          <Icon name="image" size={22} />
          <span className="caption">{book ? 'No portrait for this book yet' : 'No portrait yet'}</span>
        </span>
      )}
      {!shown && (
        <div className="row">
          <button type="button" className="btn small" disabled={busy !== ''} onClick={desk.pick}>
            <Icon name="upload" size={14} />
            Choose a picture…
          </button>
          {stored && (
            <button type="button" className="btn quiet small danger" disabled={busy !== ''} onClick={desk.remove}>
              <Icon name="trash" size={14} />
              Remove
            </button>
          )}
        </div>
      )}
    </div>
  );
}
