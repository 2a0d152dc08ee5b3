import { memo } from 'react';
import type { ChapterLabel, PartEntry } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import { DropdownMenu } from '../../kit/DropdownMenu.tsx';
import { Icon } from '../../kit/Icon.tsx';
import type { RailActions } from './railActions.ts';
import { partMenu } from './railMenus.ts';

interface PartRowProps {
  part: PartEntry;
  label: ChapterLabel | undefined;
  actions: RailActions;
  isFolded: boolean;
  onFold: (id: string) => void;
}

/** The head of a part in the rail; its chapters follow it. */
export const PartRow = memo(({ part, label, actions, isFolded, onFold }: PartRowProps) => {
  const title = textOf(part.title);
  return (
    <div className="rail-part" data-rail-row>
      <button
        type="button"
        aria-label={isFolded ? 'Show the part’s chapters' : 'Hide the part’s chapters'}
        aria-expanded={!isFolded}
        onClick={() => onFold(part.id)}
      >
        <Icon name={isFolded ? 'chevronRight' : 'chevronDown'} size={14} />
      </button>
      <h3 className="cut" title={label?.heading} onDoubleClick={() => actions.rename(part)}>
        {label?.label}{' '}
        {title && (
          <span className="cut" dir="auto">
            {title}
          </span>
        )}
      </h3>
      <DropdownMenu className="rail-more" title="Part actions" items={() => partMenu(part, actions)}>
        <Icon name="dots" size={14} />
      </DropdownMenu>
    </div>
  );
});
