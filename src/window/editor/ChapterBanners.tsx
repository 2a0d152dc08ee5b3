import { useSyncExternalStore } from 'react';
import { describeUnkept } from '../../shared/book/markdown/index.ts';
import { ipcInvoke } from '../app/request.ts';
import { useShowError } from '../app/useShowError.ts';
import { Icon } from '../kit/Icon.tsx';
import { useChapter } from './chapterContext.ts';

const MOST_LINES = 6;

/** What the writer has to decide or to know about the chapter's file. */
export function ChapterBanners() {
  const { saving } = useChapter();
  const { conflict, warnsOfFormats } = useSyncExternalStore(saving.subscribe, saving.getView);
  return (
    <>
      {conflict && <ConflictBar />}
      {warnsOfFormats && <FormatBar />}
    </>
  );
}

function ConflictBar() {
  const { saving, editor } = useChapter();
  const { settling } = saving.getView();
  const choose = async (loadDisk: boolean) => {
    await saving.resolveDiskConflict(loadDisk);
    editor.commands.focus(null, { scrollIntoView: false });
  };
  return (
    <div className="banner warn" role="alert">
      <Icon name="alert" />
      <p>
        <b>This chapter was changed outside Marrowleaf</b> while you had unsaved edits. Which version do you want to
        keep? <span className="muted">The other one is kept in the book folder’s .versions folder.</span>
      </p>
      <button type="button" className="btn" disabled={settling} onClick={() => choose(true)}>
        Load version from disk
      </button>
      <button type="button" className="btn main" disabled={settling} onClick={() => choose(false)}>
        Keep my version
      </button>
    </div>
  );
}

function FormatBar() {
  const { saving, editor, bookId, chapterId } = useChapter();
  const showError = useShowError();
  const showFile = async () => {
    const { file } = await ipcInvoke('chapter:read', bookId, chapterId);
    await ipcInvoke('shell:showItem', file);
  };
  return (
    <div className="banner warn formats" role="status">
      <Icon name="alert" />
      <div>
        <p>
          <b>This chapter has formatting Marrowleaf can’t keep</b>, probably added by another program or an AI
          assistant. If you edit the chapter here, these parts change when it’s saved:
        </p>
        <ul>
          {describeUnkept(saving.getView().unkept, { max: MOST_LINES }).map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
        <p className="muted">
          Before anything changes, a copy of the chapter as it is now is kept in the book folder’s .versions folder. You
          can also ask your AI assistant to rewrite these parts as plain text; the chapter reloads by itself.
        </p>
      </div>
      <button type="button" className="btn" onClick={() => showFile().catch(showError)}>
        Show in folder
      </button>
      <button
        type="button"
        className="btn main"
        onClick={() => {
          saving.dismissFormats();
          editor.commands.focus(null, { scrollIntoView: false });
        }}
      >
        Got it
      </button>
    </div>
  );
}
