import { memo, useCallback, useEffect, useId, useRef, useState } from 'react';
import type { CastList } from '../../shared/characters/answers.ts';
import { visibleSections } from '../../shared/characters/edit.ts';
import { IMPORTANCE, PROFILES } from '../../shared/characters/entry.ts';
import type { CharacterEntry, HeaderValue } from '../../shared/characters/types.ts';
import { Check } from '../kit/Check.tsx';
import { useDialogs } from '../kit/dialogService.ts';
import { Field, Select, TextField } from '../kit/Field.tsx';
import { Icon } from '../kit/Icon.tsx';
import { onSingle } from '../kit/onSingle.ts';
import { useLatest } from '../kit/useLatest.ts';
import { EntrySection } from './EntrySection.tsx';
import { hasText, namesIn, sectionsToAdd, textField, withNewSection, withSection } from './entryEdits.ts';
import { IMPORTANCE_CHOICES } from './ImportanceChoice.tsx';

interface FieldsProps {
  header: CharacterEntry['header'];
  cast: CastList;
  onSet: (key: string, value: HeaderValue) => void;
}

/** Who someone is, as the header of the entry says it. What is typed in a section does not draw it anew. */
export const EntryFields = memo(({ header, cast, onSet }: FieldsProps) => {
  const textOf = (key: string) => textField({ header }, key);
  const groups = useId();
  // As they are typed: the header has the lists that they make.
  const [aliases, setAliases] = useState(() => textOf('aliases'));
  const [notLookedFor, setNotLookedFor] = useState(() => textOf('nomatch'));
  const importance = textOf('importance');
  const isKnown = IMPORTANCE.some((id) => id === importance);
  const field = (key: string, label: string, list?: string) => (
    <TextField
      key={key}
      label={label}
      list={list}
      value={textOf(key)}
      onChange={({ target }) => onSet(key, target.value)}
    />
  );
  return (
    <div className="ruled">
      {field('name', 'Name')}
      <TextField
        label={
          <>
            Also known as <i>(separate with commas)</i>
          </>
        }
        value={aliases}
        onChange={({ target }) => {
          setAliases(target.value);
          onSet('aliases', namesIn(target.value));
        }}
      />
      <TextField
        wide
        label={
          <>
            Not looked for in the text <i>(aliases that are also ordinary words)</i>
          </>
        }
        placeholder="e.g. Marsh"
        value={notLookedFor}
        onChange={({ target }) => {
          setNotLookedFor(target.value);
          const names = namesIn(target.value);
          onSet('nomatch', names.length ? names : '');
        }}
      />
      <Field label="Importance">
        <Select
          value={isKnown ? importance : ''}
          options={[...(isKnown ? [] : [{ id: '', label: 'Choose…' }]), ...IMPORTANCE_CHOICES]}
          onChange={(value) => onSet('importance', value)}
        />
      </Field>
      {field('group', 'Group', groups)}
      <datalist id={groups}>
        {[...new Set(cast.characters.map(({ group }) => group))].filter(Boolean).map((group) => (
          <option key={group} value={group} />
        ))}
      </datalist>
      {PROFILES.filter(({ id }) => cast.settings.profiles[id]).map(({ id, label }) => field(id, label))}
      <Check checked={textOf('unnamed') === 'true'} onChange={(isUnnamed) => onSet('unnamed', isUnnamed ? 'true' : '')}>
        Has no name in the story
      </Check>
    </div>
  );
});

interface SectionsProps {
  entry: CharacterEntry;
  cast: CastList;
  onChange: (entry: CharacterEntry) => void;
  /** Nothing of later books is shown; empty for all books. */
  shownBook: string;
}

/** What is written about someone, section by section. */
export function EntrySections({ entry, cast, shownBook, onChange }: SectionsProps) {
  const dialogs = useDialogs();
  const books = cast.books.map(({ title }) => title);
  const latest = useLatest({ entry, onChange });

  const change = useCallback((at: number, body: string) => {
    const { entry, onChange } = latest.current;
    onChange(withSection(entry, at, { body }));
  }, []);
  const rename = useCallback(
    async (at: number) => {
      const { heading } = latest.current.entry.sections[at]!;
      const question = { title: 'Rename section', label: 'Section name', value: heading, confirmLabel: 'Rename' };
      const name = await dialogs.prompt(question);
      const { entry, onChange } = latest.current;
      if (name && name !== heading && entry.sections[at]?.heading === heading)
        onChange(withSection(entry, at, { heading: name }));
    },
    [dialogs],
  );
  // The button that adds or removes a section can go with it, and the focus too.
  const buttons = useRef<HTMLDivElement>(null);
  const goal = useRef<{ heading?: string | undefined; isForText: boolean }>(undefined);
  useEffect(() => {
    if (!goal.current) return;
    const { heading, isForText } = goal.current;
    goal.current = undefined;
    const texts = [...buttons.current!.parentElement!.querySelectorAll('textarea')];
    const text = texts.find(({ ariaLabel }) => ariaLabel === heading);
    if (isForText) text?.focus();
    else (text?.closest('section') ?? buttons.current!).focus({ preventScroll: true });
  }, [entry.sections]);

  const remove = useCallback(
    async (at: number) => {
      const section = latest.current.entry.sections[at]!;
      const isSure =
        !hasText(section) ||
        (await dialogs.confirm({
          title: `Remove "${section.heading}"?`,
          message: 'Its text will be removed from this entry.',
          confirmLabel: 'Remove',
          danger: true,
        }));
      const { entry, onChange } = latest.current;
      if (!isSure || entry.sections[at]?.heading !== section.heading) return;
      // No text of another section: the second half of a double Enter would go into it.
      goal.current = { heading: (entry.sections[at + 1] ?? entry.sections[at - 1])?.heading, isForText: false };
      onChange(withSection(entry, at, undefined));
    },
    [dialogs],
  );
  const add = (heading: string | null) => {
    const { entry } = latest.current;
    const longer = heading ? withNewSection(entry, heading, books) : entry;
    if (longer === entry) return;
    goal.current = { heading: heading!, isForText: true };
    latest.current.onChange(longer);
  };
  const askForSection = () =>
    dialogs.prompt({
      title: 'Add a section',
      label: 'Section name',
      placeholder: 'e.g. The knock',
      confirmLabel: 'Add',
    });

  const toAdd = sectionsToAdd(entry, books).map((heading) => ({ heading }));
  return (
    <>
      {visibleSections(entry.sections, books, shownBook || undefined).map((section) => {
        const at = entry.sections.indexOf(section);
        return (
          <EntrySection
            key={`${section.heading} ${at}`}
            at={at}
            {...section}
            onChange={change}
            onRename={rename}
            onRemove={remove}
          />
        );
      })}
      <div ref={buttons} className="add" tabIndex={-1}>
        {visibleSections(toAdd, books, shownBook || undefined).map(({ heading }) => (
          <AddButton key={heading} label={heading} onClick={() => add(heading)} />
        ))}
        <AddButton label="Other section…" onClick={() => void askForSection().then(add)} />
      </div>
    </>
  );
}

const AddButton = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <button type="button" className="btn quiet small" onClick={onSingle(onClick)}>
    <Icon name="plus" />
    <span className="cut">{label}</span>
  </button>
);
