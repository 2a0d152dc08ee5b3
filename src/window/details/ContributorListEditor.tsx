import { CONTRIBUTOR_ROLES } from '../../shared/book/copyright.ts';
import type { ContributorEntry } from '../../shared/book/types.ts';
import { Select } from '../kit/Field.tsx';
import { EntryRows } from './EntryRows.tsx';

interface ContributorListEditorProps {
  value: ContributorEntry[];
  onChange: (contributors: ContributorEntry[]) => void;
}

/** Everyone who made the book besides its author, with what they did. */
export function ContributorListEditor({ value, onChange }: ContributorListEditorProps) {
  return (
    <>
      <EntryRows
        value={value}
        onChange={onChange}
        newRow={() => ({ role: value.length ? 'editor' : 'coauthor', custom: '', name: '' })}
        addLabel="Add author or contributor"
        removeTitle="Remove"
      >
        {({ role, custom, name }, change) => (
          <>
            <Select
              aria-label="Role"
              value={role}
              options={CONTRIBUTOR_ROLES}
              onChange={(chosen) => change({ role: chosen })}
            />
            {role === 'custom' && (
              <input
                className="input"
                aria-label="Name of the role"
                placeholder="Role, e.g. Maps"
                value={custom}
                onChange={({ target }) => change({ custom: target.value })}
              />
            )}
            <input
              className="input"
              aria-label="Name"
              placeholder="Name"
              value={name}
              onChange={({ target }) => change({ name: target.value })}
            />
          </>
        )}
      </EntryRows>
      <p className="caption">
        Co-authors join the copyright line and the title page; other roles are credited on the copyright page.
      </p>
    </>
  );
}
