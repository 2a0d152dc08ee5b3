import { useEffect, useState } from 'react';
import type { EditorIssue } from '../../../shared/ai/types.ts';
import type { ReadEntry } from '../../../shared/characters/answers.ts';
import { setSectionText } from '../../../shared/characters/edit.ts';
import { parseEntry, sameHeading } from '../../../shared/characters/entry.ts';
import type { CharacterEntry } from '../../../shared/characters/types.ts';
import { FormattedText } from '../../ai/FormattedText.tsx';
import { trackSave } from '../../app/flush.ts';
import { IpcError, ipcInvoke, messageOf } from '../../app/request.ts';
import { useUnfinished } from '../../app/useUnfinished.ts';
import { ErrorBanner } from '../../kit/ErrorBanner.tsx';
import { Field, Select } from '../../kit/Field.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { Modal } from '../../kit/Modal.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { TextArea } from '../../kit/TextArea.tsx';
import type { LoadedCast } from './bookCast.ts';
import { sectionChoices, sectionText } from './entryUpdate.ts';

interface UpdateEntryDialogProps {
  cast: LoadedCast;
  issue: EditorIssue;
  onClose: () => void;
  onDone: () => void;
}

const CHANGED_ON_DISK =
  'The entry was changed by another program since this opened, so nothing was saved. Close this and try again.';

interface OpenEntry {
  text: string;
  entry: CharacterEntry;
}

/** The chapter is right and the entry is not: what the AI would have it say goes into one section of it. */
export function UpdateEntryDialog({ cast, issue, onClose, onDone }: UpdateEntryDialogProps) {
  const { character = '', entrySection = '', entryText = '' } = issue;
  const [open, setOpen] = useState<OpenEntry>();
  const [heading, setHeading] = useState('');
  const [text, setText] = useState(entryText);
  const [error, setError] = useState('');
  const [isSaving, setSaving] = useState(false);
  const name = cast.byId.get(character)?.name;
  useUnfinished('what you are writing for an entry of the cast', () => text !== entryText);

  useEffect(() => {
    const take = (read: ReadEntry) => {
      const entry = parseEntry(read.text);
      setOpen({ text: read.text, entry });
      setHeading(sectionChoices(entry, cast.book).find((choice) => sameHeading(choice, entrySection)) ?? '');
    };
    ipcInvoke('characters:read', cast.scope, character).then(take, (failure) => setError(messageOf(failure)));
  }, []);

  const isReadable = open?.entry.hasHeader && !open.entry.problems.length;
  const save = async () => {
    setError('');
    setSaving(true);
    try {
      const changed = setSectionText(open!.text, heading, text, cast.books);
      await trackSave(ipcInvoke('characters:write', cast.scope, character, changed, { base: open!.text }));
      onDone();
    } catch (failure) {
      const isChanged = failure instanceof IpcError && failure.code === 'CHANGED_ON_DISK';
      setError(isChanged ? CHANGED_ON_DISK : messageOf(failure));
      setSaving(false);
    }
  };

  const footer = (
    <>
      <button type="button" className="btn" onClick={onClose}>
        Cancel
      </button>
      <button
        type="button"
        className="btn main"
        disabled={!isReadable || isSaving || !heading || !text.trim()}
        onClick={save}
      >
        {isSaving ? <Spinner /> : <Icon name="check" />}
        Save to the entry
      </button>
    </>
  );
  return (
    <Modal title={name ? `Update ${name}` : 'Update the entry'} width={560} onClose={onClose} footer={footer}>
      <div className="flow">
        <div>
          <p>
            The chapter says <q>{issue.quote}</q>
          </p>
          {issue.problem && <p>{issue.problem}</p>}
        </div>
        {!open && !error && <Spinner />}
        {open && !isReadable && <p>This entry’s header can’t be read. Open it in Characters to fix it first.</p>}
        {open && isReadable && (
          <>
            <div>
              <Field label="Section">
                <Select
                  value={heading}
                  options={[
                    ...(heading ? [] : [{ id: '', label: 'Choose a section…' }]),
                    ...sectionChoices(open.entry, cast.book).map((id) => ({ id, label: id })),
                  ]}
                  onChange={setHeading}
                />
              </Field>
              {!heading && entrySection && (
                <p className="caption">
                  The AI named “{entrySection}”, which this entry can’t have here. Choose where the text goes.
                </p>
              )}
            </div>
            {heading && <Present md={sectionText(open.entry, heading)} />}
            <Field
              label={
                <>
                  New text <i>(the AI’s, to edit as you like)</i>
                </>
              }
            >
              <TextArea
                className="input"
                rows={7}
                spellCheck={false}
                value={text}
                onChange={({ target }) => setText(target.value)}
              />
            </Field>
            <p className="caption">Only this section of the entry changes.</p>
          </>
        )}
        <ErrorBanner>{error}</ErrorBanner>
      </div>
    </Modal>
  );
}

const Present = ({ md }: { md: string }) =>
  md.trim() ? (
    <div>
      <p className="label">Now</p>
      <div className="passage">
        <FormattedText md={md} />
      </div>
    </div>
  ) : (
    <p className="caption">This entry has no such section yet; it will be added.</p>
  );
