import { APP_NAME } from '../../shared/brand.ts';
import { Modal } from '../kit/Modal.tsx';
import type { PromptProps } from './UpdatePrompt.tsx';
import type { Prompt } from './updatePrompts.ts';

/** Tells after a restart why it is still the old version. */
export function NotInstalledDialog({ prompts, view }: PromptProps) {
  const { message } = view.prompt as Extract<Prompt, { kind: 'notInstalled' }>;
  return (
    <Modal
      title="The update was not installed"
      width={500}
      unasked={view.isUnasked}
      onClose={prompts.dismiss}
      footer={
        <button type="button" className="btn main" data-autofocus onClick={prompts.dismiss}>
          OK
        </button>
      }
    >
      <div className="flow">
        <p>{message}</p>
        <p className="caption">
          You can keep working with the version that you have; your books and settings are as they were. The update is
          offered again when {APP_NAME} next looks for one.
        </p>
      </div>
    </Modal>
  );
}
