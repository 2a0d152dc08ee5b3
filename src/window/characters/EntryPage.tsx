import { useCallback, useState } from 'react';
import type { CastList, CastMember, ReadEntry } from '../../shared/characters/answers.ts';
import { editedText } from '../../shared/characters/edit.ts';
import { entrySummary, parseEntry } from '../../shared/characters/entry.ts';
import { STYLE_KEY } from '../../shared/characters/portraits.ts';
import type { CharacterEntry, HeaderValue, SetScope } from '../../shared/characters/types.ts';
import { later } from '../app/later.ts';
import { IpcError, ipcInvoke } from '../app/request.ts';
import { useShowError } from '../app/useShowError.ts';
import { useDialogs } from '../kit/dialogService.ts';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { TextArea } from '../kit/TextArea.tsx';
import { useLatest } from '../kit/useLatest.ts';
import { capitalised } from './counts.ts';
import { EntryFields, EntrySections } from './EntryForm.tsx';
import { textField, withField, withNewSection } from './entryEdits.ts';
import { leftPage } from './leftPages.ts';
import { EntryFaults, ReadFailure, SaveBanners, SaveState } from './pageParts.tsx';
import { initialsOf, portraitFor, portraitUrl } from './portraitUrl.ts';
import { usePageRead } from './usePageRead.ts';
import { usePageSaving } from './usePageSaving.ts';

interface EntryPageProps {
  bookId: string;
  id: string;
  cast: CastList;
  /** The title of the book up to which the entry is shown; empty for all. */
  shownBook: string;
  revision: number;
  onSaved: (id: string, said: Partial<CastMember>) => void;
  onDeleted: () => void;
  /** The portraits on disk are other ones. */
  onPortraits: () => Promise<void>;
}

const PortraitsDialog = later(async () => (await import('./portraits/PortraitsDialog.tsx')).PortraitsDialog);

type ShownEntry = Pick<ReadEntry, 'text' | 'errors' | 'warnings'>;

const fileName = (scope: SetScope, id: string) => `${scope.kind} ${scope.id} characters/${id}`;

/** One person of the cast, as a form or as the text of the file. */
export function EntryPage(props: EntryPageProps) {
  const { scope } = props.cast;
  const { read, failure } = usePageRead(async (): Promise<ShownEntry> => {
    const left = leftPage(fileName(scope, props.id));
    return left
      ? { text: left.getView().text, errors: [], warnings: [] }
      : ipcInvoke('characters:read', scope, props.id);
  });
  if (failure) return <ReadFailure message={failure} />;
  return read ? <EntryEditor {...props} read={read} /> : <Spinner size={22} />;
}

/** A header that cannot be read has no form. */
const isReadable = ({ header, problems }: CharacterEntry): boolean => header.size > 0 && !problems.length;

interface Shown {
  entry: CharacterEntry;
  isText: boolean;
  /** Grows when the fields of the header have to be made anew. */
  version: number;
}

function EntryEditor({ read, ...props }: EntryPageProps & { read: ShownEntry }) {
  const { bookId, id, cast, shownBook, revision, onSaved, onDeleted, onPortraits } = props;
  const { scope } = cast;
  const dialogs = useDialogs();
  const showError = useShowError();
  const [faults, setFaults] = useState<Omit<ShownEntry, 'text'>>(read);
  const [{ entry, isText, version }, setShown] = useState<Shown>(() => {
    const entry = parseEntry(read.text);
    return { entry, isText: !isReadable(entry), version: 0 };
  });

  const [showsPortraits, setShowsPortraits] = useState(false);

  const takeText = (text: string) => {
    const read = parseEntry(text);
    // The section that the writer is in stays, also when another program has taken it out.
    const inHand = document.activeElement?.closest('.entry section')?.querySelector('textarea')?.ariaLabel;
    const books = cast.books.map(({ title }) => title);
    const entry = inHand && isReadable(read) ? withNewSection(read, inHand, books) : read;
    setShown((shown) => ({
      entry,
      isText: shown.isText || !isReadable(entry),
      version: shown.version + 1,
    }));
  };
  const page = usePageSaving({
    bookId,
    id,
    text: read.text,
    file: fileName(scope, id),
    revision,
    label: () => `the entry of ${textField(entry, 'name') || id}`,
    write: (typed, options) => ipcInvoke('characters:write', scope, id, typed, options),
    async read() {
      const { text, errors, warnings } = await ipcInvoke('characters:read', scope, id).catch((error) => {
        // With the writer or something of theirs in it, the page stays: saving what they type brings the entry back.
        const isWrittenIn = document.activeElement?.matches('.entry :is(input, textarea)') || !page.isClean;
        if (error instanceof IpcError && error.code === 'NOT_FOUND' && !isWrittenIn) onDeleted();
        throw error;
      });
      if (page.isClean) setFaults({ errors, warnings });
      return text;
    },
    isWhole: (text) => isText || isReadable(parseEntry(text)),
    onTaken: takeText,
    onSaved({ errors, warnings }, text) {
      setFaults({ errors, warnings });
      const { name, aliases, importance, group, unnamed } = entrySummary(parseEntry(text), id);
      onSaved(id, { name: name || id, aliases, importance, group, unnamed, errors });
    },
  });
  const { text } = page.getView();

  const change = (changed: CharacterEntry) => {
    setShown((shown) => ({ ...shown, entry: changed }));
    page.setText(editedText(page.getView().text, changed));
  };
  const latest = useLatest({ entry, change });
  const setField = useCallback((key: string, value: HeaderValue) => {
    const { entry, change } = latest.current;
    change(withField(entry, key, value));
  }, []);
  const turn = () => {
    if (!isText) return setShown({ entry, isText: true, version });
    const parsed = parseEntry(text);
    if (isReadable(parsed)) return setShown({ entry: parsed, isText: false, version: version + 1 });
    void dialogs.alert({
      title: 'Can’t show this as a form',
      message: 'Its header can’t be read. Fix what is listed above, then try again.',
    });
  };

  const shown = isText ? parseEntry(text) : entry;
  const name = textField(shown, 'name') || id;
  const facts = [capitalised(textField(shown, 'importance')), textField(shown, 'group')].filter(Boolean);
  const portrait = portraitFor(cast.characters.find((one) => one.id === id)?.portraits ?? [], shownBook);

  const remove = async () => {
    const isSure = await dialogs.confirm({
      title: `Delete ${name}?`,
      message: 'The entry and its portraits go to the Recycle Bin.',
      confirmLabel: 'Delete',
      danger: true,
    });
    if (!isSure) return;
    await page.save();
    page.setGone(true); // what is typed from here on would write the file anew
    try {
      await ipcInvoke('characters:delete', scope, id);
      onDeleted();
    } catch (error) {
      page.setGone(false);
      showError(error);
    }
  };

  return (
    <article className="entry">
      <header>
        <SaveState page={page} />
        <span className="gap" />
        <button type="button" className="btn quiet small" data-switch onClick={turn}>
          <Icon name={isText ? 'list' : 'file'} />
          {isText ? 'Edit as form' : 'Edit as text'}
        </button>
        <button
          type="button"
          className="icon-btn small"
          title="Delete this character"
          aria-label="Delete this character"
          onClick={remove}
        >
          <Icon name="trash" />
        </button>
      </header>
      <div className="who">
        <button type="button" className="portrait" title="Portraits" onClick={() => setShowsPortraits(true)}>
          {portrait ? (
            <img src={portraitUrl(scope, portrait)} alt="" />
          ) : (
            <span aria-hidden="true">{initialsOf(name)}</span>
          )}
        </button>
        <div>
          <h1>{name}</h1>
          <p className="muted">{facts.join(' · ')}</p>
          <EntryFaults {...faults} />
          {!isText && <EntryFields key={version} header={entry.header} cast={cast} onSet={setField} />}
        </div>
      </div>
      {isText ? (
        <TextArea
          className="file"
          aria-label="The entry's file"
          spellCheck={false}
          value={text}
          onChange={({ target }) => page.setText(target.value)}
        />
      ) : (
        <EntrySections entry={entry} cast={cast} shownBook={shownBook} onChange={change} />
      )}
      <SaveBanners page={page} onOther={takeText} />
      {showsPortraits && (
        <PortraitsDialog
          {...{ scope, id }}
          set={cast}
          entry={shown}
          startBook={shownBook}
          onStyle={isText ? undefined : (style) => setField(STYLE_KEY, style)}
          onClose={() => setShowsPortraits(false)}
          onChanged={onPortraits}
        />
      )}
    </article>
  );
}
