import { CONTRIBUTOR_ROLES } from '../../shared/book/copyright.ts';
import type { ContributorEntry } from '../../shared/book/types.ts';
import { EntryRows } from './EntryRows.tsx';
import { KindFields } from './KindFields.tsx';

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
            <KindFields
              name="Role"
              options={CONTRIBUTOR_ROLES}
              kind={role}
              onKind={(chosen) => change({ role: chosen })}
              custom={custom}
              onCustom={(typed) => change({ custom: typed })}
              placeholder="Role, e.g. Maps"
            />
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
