import './cast.css';
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { type NameCount, unknownNames } from '../../../shared/characters/names.ts';
import { useAskForReview } from '../../ai/review/useAskForReview.ts';
import { useAi } from '../../ai/useAi.ts';
import { useShowError } from '../../app/useShowError.ts';
import { Check } from '../../kit/Check.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { Pause } from '../../kit/pause.ts';
import { Spinner } from '../../kit/Spinner.tsx';
import { useChapter } from '../chapterContext.ts';
import { LongList } from '../sidePanel/LongList.tsx';
import { placedBlocks, textblockText } from '../text/textMap.ts';
import type { LoadedCast } from './bookCast.ts';
import { castTool } from './castTool.ts';
import { NamedRow } from './NamedRow.tsx';
import { NewNames } from './NewNames.tsx';
import { namedPeople } from './namedPeople.ts';
import { useOpenCharacters } from './useOpenCharacters.ts';
import { useWritingCast } from './useWritingCast.ts';

const NAMES_DELAY_MS = 1000;
const ROW_HEIGHT = 32;

/** The Characters tab: whom the chapter names, and names in it that nobody has. */
export function CastTab() {
  const cast = useWritingCast(useChapter().session, false);
  return cast && <Cast cast={cast} />;
}

function Cast({ cast }: { cast: LoadedCast }) {
  const { toolOf, session } = useChapter();
  const chapterCast = toolOf(castTool);
  const { found } = useSyncExternalStore(chapterCast.subscribe, chapterCast.getView);
  const { cards } = chapterCast;
  const { isOn } = useSyncExternalStore(cards.subscribe, cards.getView);
  const newNames = useNewNames(cast, found);
  const [openId, setOpenId] = useState<string>();
  const [isBusy, setBusy] = useState(false);
  const showError = useShowError();
  const openCharacters = useOpenCharacters();
  const askForReview = useAskForReview();
  const { offers } = useAi();
  const people = useMemo(() => namedPeople(cast, found), [cast, found]);

  const act = async (action: () => Promise<unknown>) => {
    if (isBusy) return;
    setBusy(true);
    try {
      await action();
      await session.cast.reload();
    } catch (error) {
      showError(error);
    }
    setBusy(false);
  };

  // The page draws this anew with every pause of the writer; hundreds of rows wait until they are others.
  const rows = useMemo(
    () => (
      <LongList className="picks" items={people} idOf={({ person }) => person.id} itemHeight={ROW_HEIGHT}>
        {({ person, count }) => (
          <NamedRow
            key={person.id}
            cast={cast}
            person={person}
            count={count}
            isOpen={person.id === openId}
            onToggle={() => setOpenId(person.id === openId ? undefined : person.id)}
            onNext={() => chapterCast.selectNextMention(person.id)}
            onOpen={() => openCharacters(person.id)}
          />
        )}
      </LongList>
    ),
    [people, openId],
  );
  const unknown = useMemo(
    () =>
      (newNames.length > 0 || cast.ignored.length > 0) && (
        <NewNames cast={cast} names={newNames} isBusy={isBusy} act={act} />
      ),
    [cast, newNames, isBusy],
  );

  if (!cast.characters.length && !newNames.length)
    return (
      <div className="empty">
        <Icon name="users" />
        <h2>No characters for {cast.book} yet.</h2>
        <p>Add them in Characters, or build the list with AI from the chapters.</p>
        <button type="button" className="btn" onClick={() => openCharacters()}>
          <Icon name="users" />
          Open Characters
        </button>
      </div>
    );
  return (
    <>
      <section>
        <h2 className="caption">In this chapter {isBusy && <Spinner size={11} />}</h2>
        {people.length ? (
          rows
        ) : (
          <p className="muted small">No one from the character list is named in this chapter yet.</p>
        )}
      </section>
      {unknown}
      <footer>
        <Check checked={isOn} onChange={cards.turn}>
          Show a card when pointing at a name
        </Check>
        {offers.editor && people.length > 0 && (
          <button type="button" className="btn small" onClick={() => askForReview(['characters'])}>
            <Icon name="pen" />
            Check consistency…
          </button>
        )}
      </footer>
    </>
  );
}

/** Capitalized names of the chapter that nobody has, looked for again once the writer rests. */
function useNewNames(cast: LoadedCast, found: object): NameCount[] {
  const { editor } = useChapter();
  const [doc, setDoc] = useState(editor.state.doc);
  useEffect(() => {
    const pause = new Pause(() => setDoc(editor.state.doc));
    const wait = ({ transaction }: { transaction: { docChanged: boolean } }) => {
      if (transaction.docChanged) pause.begin(NAMES_DELAY_MS);
    };
    editor.on('transaction', wait);
    return () => {
      pause.cancel();
      editor.off('transaction', wait);
    };
  }, [editor]);
  return useMemo(() => {
    const texts = placedBlocks(editor.state.doc).map(({ node }) => textblockText(node));
    return unknownNames(texts, cast.matcher, { ignored: cast.ignored });
  }, [editor, cast, found, doc]);
}
