import { Modal } from '../kit/Modal.tsx';
import { useApp } from './context.ts';

/** Stands in for a screen that a menu can ask for before it is there. */
export function NotBuilt({ onClose }: { onClose: () => void }) {
  return (
    <Modal
      title="Not there yet"
      width={460}
      onClose={onClose}
      footer={
        <button type="button" className="btn main" data-autofocus onClick={onClose}>
          Close
        </button>
      }
    >
      <p className="message">This part of the program has not been built yet.</p>
    </Modal>
  );
}

export const NotBuiltScreen = () => <NotBuilt onClose={useApp().goShelf} />;
