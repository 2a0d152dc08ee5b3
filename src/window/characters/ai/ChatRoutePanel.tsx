import { useEffect, useState, useSyncExternalStore } from 'react';
import type { CastList } from '../../../shared/characters/answers.ts';
import { countOf } from '../../app/format.ts';
import { ipcInvoke } from '../../app/request.ts';
import { useShowError } from '../../app/useShowError.ts';
import { Select } from '../../kit/Field.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { TextArea } from '../../kit/TextArea.tsx';
import { entries } from '../counts.ts';
import type { AiReplySource } from './AiImportReview.tsx';
import { type ChatRoute, wordsIn } from './chatRoute.ts';

interface ChatRoutePanelProps {
  set: CastList;
  route: ChatRoute;
  onImport: (source: AiReplySource) => void;
}

const TOO_LONG =
  'A long book can be more than a chat AI reads at once. If people are missing, send it in parts: the first chapters with Build the cast, then the rest with Add to the cast.';

/** The cast is built by a chat AI on the web, from a file that the writer attaches. */
export function ChatRoutePanel({ set, route, onImport }: ChatRoutePanelProps) {
  const view = useSyncExternalStore(route.subscribe, route.getView);
  const { saved, isSaving, isCopied, reply } = view;
  const [showsPrompt, setShowsPrompt] = useState(false);
  const showError = useShowError();
  useEffect(() => {
    if (!route.getView().chapters) void route.load();
  }, [route]);

  const pickReply = async () => {
    try {
      const file = await ipcInvoke('characters:aiImportPick');
      if (file) onImport({ file });
    } catch (error) {
      showError(error);
    }
  };

  return (
    <>
      <p>
        ChatGPT, Claude, Gemini, Grok and other chat AIs can build the cast from a file you attach. You check what comes
        back before anything changes here.
      </p>
      <ol className="steps">
        <li>
          <p>
            <b>Choose what the AI reads.</b>
          </p>
          <WhatIsRead set={set} route={route} />
        </li>
        <li>
          <p>
            <b>Save the file to attach.</b>
          </p>
          <div className="row">
            <button type="button" className="btn" disabled={isSaving || !wordsIn(view)} onClick={route.save}>
              {isSaving && <Spinner />}
              Save the file…
            </button>
            {saved && (
              <button
                type="button"
                className="link small cut"
                title="Show in folder"
                onClick={() => void ipcInvoke('shell:showItem', saved.file).catch(showError)}
              >
                {saved.file}
              </button>
            )}
          </div>
        </li>
        <li>
          <p>
            <b>Copy the prompt.</b> Open the chat AI, attach the file, paste the prompt and send it.
          </p>
          <button type="button" className="btn" disabled={!saved} onClick={route.copyPrompt}>
            {isCopied ? 'Copied' : 'Copy the prompt'}
          </button>
          {saved && (
            <button
              type="button"
              className="fold"
              aria-expanded={showsPrompt}
              onClick={() => setShowsPrompt(!showsPrompt)}
            >
              <Icon name="chevronRight" size={14} />
              Show the prompt
            </button>
          )}
          {saved && showsPrompt && (
            <textarea className="input small" rows={12} aria-label="The prompt" readOnly value={saved.prompt} />
          )}
        </li>
        <li>
          <p>
            <b>Bring back what it made:</b> the zip file it gives you to download, or its whole reply.
          </p>
          <button type="button" className="btn" onClick={pickReply}>
            Import the zip or file…
          </button>
          <TextArea
            className="input"
            rows={3}
            aria-label="The AI’s reply"
            placeholder="Or paste the AI’s reply here (several replies one after another are fine)"
            spellCheck={false}
            value={reply}
            onChange={({ target }) => route.paste(target.value)}
          />
          <button type="button" className="btn" disabled={!reply.trim()} onClick={() => onImport({ text: reply })}>
            Import the reply
          </button>
        </li>
      </ol>
    </>
  );
}

/** The job, the book and its first and last chapter. */
function WhatIsRead({ set, route }: Pick<ChatRoutePanelProps, 'set' | 'route'>) {
  const view = useSyncExternalStore(route.subscribe, route.getView);
  const { job, bookId, chapters, from, to } = view;
  const people = set.characters.length;
  const books = set.books.filter(({ present }) => present).map(({ id, title }) => ({ id, label: title }));
  const each = (word: string) => chapters?.map(({ id, heading }) => ({ id, label: `${word} ${heading}` })) ?? [];
  return (
    <>
      <fieldset className="choice" aria-label="What the AI should do">
        <button type="button" aria-pressed={job === 'generate'} onClick={() => route.choose({ job: 'generate' })}>
          Build the cast
        </button>
        <button
          type="button"
          aria-pressed={job === 'update'}
          disabled={!people}
          title={people ? undefined : 'There are no characters to add to yet'}
          onClick={() => route.choose({ job: 'update' })}
        >
          Add to the cast
        </button>
      </fieldset>
      <div className="range-of">
        {books.length > 1 && (
          <Select aria-label="Book" value={bookId} options={books} onChange={(bookId) => route.choose({ bookId })} />
        )}
        {chapters && chapters.length > 1 && (
          <>
            <Select
              aria-label="First chapter"
              value={from}
              options={[{ id: '', label: 'From the start' }, ...each('From')]}
              onChange={(from) => route.choose({ from })}
            />
            <Select
              aria-label="Last chapter"
              value={to}
              options={[{ id: '', label: 'To the end' }, ...each('To')]}
              onChange={(to) => route.choose({ to })}
            />
          </>
        )}
      </div>
      <p className="caption">
        {chapters ? (
          `${countOf(wordsIn(view), 'word')}${people ? `, with the ${entries(people)} already here` : ''}.`
        ) : (
          <Spinner size={12} />
        )}{' '}
        {TOO_LONG}
      </p>
    </>
  );
}
