import './updates.css';
import { useMemo } from 'react';
import { mdToHtml } from '../../shared/book/markdown/index.ts';
import { APP_NAME } from '../../shared/brand.ts';
import { PrivacyLink } from '../about/PrivacyLink.tsx';
import { Check } from '../kit/Check.tsx';
import { Icon } from '../kit/Icon.tsx';
import { Modal } from '../kit/Modal.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import type { PromptProps } from './UpdatePrompt.tsx';
import type { Prompt } from './updatePrompts.ts';
import { formatUpdateSize, UPDATE_SERVER_LABELS, US_SERVER_NOTE } from './wording.ts';

const WHERE_IT_GOES = {
  eu: 'Downloading from Frankfurt keeps the request in the European Union.',
  us: 'Downloading from the United States sends your IP address to Amazon Web Services in the US.',
};

/** A new version: where it comes from, what it brings, and its way onto this computer. */
export function UpdateAvailable({ prompts, view }: PromptProps) {
  const { phase, progress, failure, isAsking, isUnasked } = view;
  const prompt = view.prompt as Extract<Prompt, { kind: 'available' }>;
  const { version, current } = prompt;
  const mayClose = phase === 'ask' || phase === 'failed';
  const update = (server?: 'us') => void prompts.downloadAndInstall(server);
  return (
    <Modal
      title="Update available"
      width={520}
      dirty={false}
      closeOnOverlay={false}
      unasked={isUnasked}
      onClose={mayClose ? prompts.later : undefined}
      footer={
        phase === 'ask' ? (
          <>
            <button type="button" className="btn" onClick={prompts.later}>
              Another time
            </button>
            <button type="button" className="btn main" data-autofocus disabled={isAsking} onClick={() => update()}>
              Update and restart
            </button>
          </>
        ) : (
          phase === 'failed' && (
            <>
              {prompt.canFallback && (
                <button type="button" className="btn" onClick={() => update('us')}>
                  Download from the US server
                </button>
              )}
              <button type="button" className="btn main" data-autofocus onClick={prompts.later}>
                Continue
              </button>
            </>
          )
        )
      }
    >
      <div className="flow">
        <p>
          <b>
            {APP_NAME} {version}
          </b>{' '}
          is available. You have version {current}.
        </p>
        {phase === 'ask' && <Offer prompts={prompts} view={view} prompt={prompt} />}
        {phase === 'downloading' && (
          <>
            <progress value={progress} max={100} aria-label="Download" />
            <p className="waiting">
              <Spinner />
              <span>
                Downloading… {Math.round(progress)}% — {APP_NAME} will restart when the download is complete.
              </span>
            </p>
          </>
        )}
        {phase === 'installing' && (
          <p className="waiting" role="status">
            <Spinner />
            <span>
              <b>Restarting {APP_NAME}</b> to install version {version}. Your work has been saved; {APP_NAME} will open
              again in a moment.
            </span>
          </p>
        )}
        {phase === 'failed' && (
          <>
            <div className="banner warn" role="alert">
              <Icon name="alert" />
              <p className="failure">{failure}</p>
            </div>
            {prompt.canFallback && <p className="caption">{US_SERVER_NOTE}</p>}
          </>
        )}
      </div>
    </Modal>
  );
}

function Offer({ prompts, view, prompt }: PromptProps & { prompt: Extract<Prompt, { kind: 'available' }> }) {
  const { isAsking, switchMessage, remember } = view;
  const { server, home, notes, size } = prompt;
  const label = UPDATE_SERVER_LABELS[server];
  const html = useMemo(() => mdToHtml(notes), [notes]);
  const sizeText = formatUpdateSize(size);
  return (
    <>
      <div className="row">
        <span id="update-from">Download from</span>
        {/* biome-ignore lint/a11y/useSemanticElements: two buttons, and no field of a form */}
        <div className="choice small" role="group" aria-labelledby="update-from">
          {(['eu', 'us'] as const).map((id) => (
            <button
              key={id}
              type="button"
              aria-pressed={id === server}
              disabled={isAsking}
              onClick={() => void prompts.switchUpdateServer(id)}
            >
              {UPDATE_SERVER_LABELS[id]}
            </button>
          ))}
        </div>
        {isAsking && <Spinner />}
      </div>
      {switchMessage && (
        <p className="error" role="alert">
          {switchMessage}
        </p>
      )}
      {notes && <Notes html={html} />}
      <p className="caption">
        Release notes from the {label} server. {WHERE_IT_GOES[server]} <PrivacyLink />
      </p>
      {home && home !== server && (
        <Check checked={remember} onChange={prompts.setRemember}>
          Always update from {label}
        </Check>
      )}
      <p>
        <b>{APP_NAME} will restart</b> to finish the update. Your work is saved first, and your books and settings are
        kept.
      </p>
      <p className="caption">
        “Update and restart” downloads the new version{sizeText && ` (${sizeText})`}, installs it and opens {APP_NAME}{' '}
        again. Choose “Another time” to keep working; you will be asked again next time {APP_NAME} starts.
      </p>
    </>
  );
}

/** Made from Markdown, which lets no HTML of the server's through. */
const Notes = ({ html }: { html: string }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: long notes are scrolled by keyboard, too
  <section className="notes" aria-label="Release notes" tabIndex={0} dangerouslySetInnerHTML={{ __html: html }} />
);
