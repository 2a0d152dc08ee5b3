import { APP_NAME } from '../../shared/brand.ts';
import { PrivacyLink } from '../about/PrivacyLink.tsx';
import { Check } from '../kit/Check.tsx';
import { Modal } from '../kit/Modal.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import type { PromptProps } from './UpdatePrompt.tsx';
import type { Prompt } from './updatePrompts.ts';
import { US_SERVER_NOTE } from './wording.ts';

/** Asks before the server in the United States is used in place of the European one. */
export function EuServerUnavailableDialog({ prompts, view }: PromptProps) {
  const { message } = view.prompt as Extract<Prompt, { kind: 'euUnavailable' }>;
  const { isAsking, remember, isUnasked } = view;
  const decline = () => void prompts.decideOnUs(false);
  return (
    <Modal
      title="The European update server is unavailable"
      width={540}
      dirty={false}
      closeOnOverlay={false}
      unasked={isUnasked}
      onClose={decline}
      footer={
        <>
          <Check checked={remember} onChange={prompts.setRemember}>
            Remember my choice
          </Check>
          <span className="gap" />
          <button type="button" className="btn" disabled={isAsking} onClick={decline}>
            Not now
          </button>
          <button
            type="button"
            className="btn main"
            data-autofocus
            disabled={isAsking}
            onClick={() => void prompts.decideOnUs(true)}
          >
            {isAsking && <Spinner />}
            Check the US server
          </button>
        </>
      }
    >
      <div className="flow">
        <p>
          {message || 'The European update server could not be reached.'} {APP_NAME} could not find out whether a new
          version is available.
        </p>
        <p className="caption">
          {US_SERVER_NOTE} You can change this later in Settings → Updates. <PrivacyLink />
        </p>
      </div>
    </Modal>
  );
}
