import { APP_NAME } from '../../shared/brand.ts';
import { Modal } from '../kit/Modal.tsx';
import type { PromptProps } from './UpdatePrompt.tsx';
import type { Prompt } from './updatePrompts.ts';

/** Tells twice a year that this computer hears nothing of new versions. */
export function StaleUpdatesDialog({ prompts, view }: PromptProps) {
  const { days } = view.prompt as Extract<Prompt, { kind: 'stale' }>;
  return (
    <Modal
      title={`${APP_NAME} has not been updated in 6 months`}
      width={500}
      unasked={view.isUnasked}
      onClose={prompts.acknowledge}
      footer={
        <button type="button" className="btn main" data-autofocus onClick={prompts.acknowledge}>
          OK
        </button>
      }
    >
      <div className="flow">
        <p>
          {APP_NAME} has not been able to check for updates for {days >= 365 ? 'over a year' : 'six months or more'}, so
          you may be missing fixes and new features.
        </p>
        <p className="caption">
          Make sure this computer is connected to the internet so it can receive the most recent version. Updates are
          checked each time {APP_NAME} starts; you will be reminded again in six months if they still cannot be reached.
        </p>
      </div>
    </Modal>
  );
}
