import { memo } from 'react';
import { NOT_ESTABLISHED, NOTES_SECTION, SECRETS_SECTION } from '../../shared/characters/entry.ts';
import { Icon } from '../kit/Icon.tsx';
import { onSingle } from '../kit/onSingle.ts';
import { TextArea } from '../kit/TextArea.tsx';
import { isCore, isOwnSection } from './entryEdits.ts';

const HINTS: Record<string, string> = {
  [SECRETS_SECTION]: 'Never shown beside the chapter text.',
  [NOTES_SECTION]: 'Your own notes. Shown on the card when you point at the name in a chapter.',
};

interface EntrySectionProps {
  /** The section's place in the entry. */
  at: number;
  heading: string;
  body: string;
  onChange: (at: number, body: string) => void;
  onRename: (at: number) => void;
  onRemove: (at: number) => void;
}

/** One section of an entry: its heading in the margin, its text on the sheet. Drawn anew only when it changes itself. */
export const EntrySection = memo(({ at, heading, body, onChange, onRename, onRemove }: EntrySectionProps) => {
  const isOpen = body.trim() === NOT_ESTABLISHED;
  return (
    <section tabIndex={-1}>
      <div>
        <h2>{heading}</h2>
        {HINTS[heading] && <p className="caption">{HINTS[heading]}</p>}
      </div>
      <TextArea
        aria-label={heading}
        className={isOpen ? 'open' : undefined}
        spellCheck
        value={body}
        onFocus={({ target }) => isOpen && target.select()}
        onChange={({ target }) => onChange(at, target.value)}
      />
      {!isCore(heading) && (
        <div className="row">
          {isOwnSection(heading) && (
            <SectionButton icon="edit" title={`Rename "${heading}"`} onClick={() => onRename(at)} />
          )}
          <SectionButton icon="trash" title={`Remove "${heading}"`} onClick={() => onRemove(at)} />
        </div>
      )}
    </section>
  );
});

interface SectionButtonProps {
  icon: 'edit' | 'trash';
  title: string;
  onClick: () => void;
}

const SectionButton = ({ icon, title, onClick }: SectionButtonProps) => (
  <button type="button" className="icon-btn small" title={title} aria-label={title} onClick={onSingle(onClick)}>
    <Icon name={icon} size={14} />
  </button>
);
