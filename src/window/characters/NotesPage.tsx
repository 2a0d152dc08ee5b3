import { NOTES_PAGES } from '../../shared/characters/set.ts';
import type { SetScope } from '../../shared/characters/types.ts';
import { ipcInvoke } from '../app/request.ts';
import { Spinner } from '../kit/Spinner.tsx';
import { TextArea } from '../kit/TextArea.tsx';
import { leftPage } from './leftPages.ts';
import { ReadFailure, SaveBanners, SaveState } from './pageParts.tsx';
import { usePageRead } from './usePageRead.ts';
import { usePageSaving } from './usePageSaving.ts';

const NOTES_PAGE_HINTS: Record<string, string> = {
  rulings:
    'Decisions that stand for the whole set, such as how a title is spelled. The AI consistency check will read this page.',
  'open-questions': 'Things the story hasn’t settled yet.',
  pov: 'Whose point of view each book and chapter is in.',
};

interface NotesPageProps {
  bookId: string;
  scope: SetScope;
  id: string;
  revision: number;
}

const fileName = (scope: SetScope, id: string) => `${scope.kind} ${scope.id} notes/${id}`;

/** One of the pages with notes on the whole cast. */
export function NotesPage(props: NotesPageProps) {
  const { scope, id } = props;
  const { read, failure } = usePageRead(
    async () =>
      leftPage(fileName(scope, id))?.getView().text ?? (await ipcInvoke('characters:notesRead', scope, id)) ?? '',
  );
  if (failure) return <ReadFailure message={failure} />;
  return read === undefined ? <Spinner size={22} /> : <NotesEditor {...props} text={read} />;
}

function NotesEditor({ bookId, scope, id, revision, text }: NotesPageProps & { text: string }) {
  const label = NOTES_PAGES.find((page) => page.id === id)?.label ?? id;
  const page = usePageSaving({
    bookId,
    id,
    text,
    file: fileName(scope, id),
    revision,
    label: () => `the ${label} page`,
    write: (typed, options) => ipcInvoke('characters:notesWrite', scope, id, typed, options),
    read: () => ipcInvoke('characters:notesRead', scope, id),
  });
  return (
    <article className="entry notes">
      <header>
        <SaveState page={page} />
      </header>
      <h1>{label}</h1>
      <p className="muted">{NOTES_PAGE_HINTS[id]}</p>
      <TextArea
        aria-label={label}
        autoFocus={document.activeElement?.matches('body, .pick')} // unless the writer went on elsewhere while it was read
        value={page.getView().text}
        onChange={({ target }) => page.setText(target.value)}
      />
      <SaveBanners page={page} />
    </article>
  );
}
