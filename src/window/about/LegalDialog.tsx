import './about.css';
import type { PrivacySection } from '../../shared/legalText.ts';
import { Modal } from '../kit/Modal.tsx';
import { LinkedText } from './LinkedText.tsx';

interface LegalDialogProps {
  title: string;
  /** Whose text it is and since when it holds. */
  about: string;
  sections: readonly PrivacySection[];
  onClose: () => void;
}

/** A document to read. */
export const LegalDialog = ({ title, about, sections, onClose }: LegalDialogProps) => (
  <Modal
    title={title}
    width={680}
    onClose={onClose}
    footer={
      <button type="button" className="btn main" onClick={onClose}>
        Close
      </button>
    }
  >
    <p className="muted">{about}</p>
    {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
    <section className="document" aria-label={title} tabIndex={0} data-autofocus>
      {sections.map(({ id, heading, body }) => (
        <section key={id}>
          <h3>{heading}</h3>
          {body.map((item) =>
            typeof item === 'string' ? (
              <p key={item}>
                <LinkedText text={item} />
              </p>
            ) : (
              <ul key={item.list[0]}>
                {item.list.map((text) => (
                  <li key={text}>
                    <LinkedText text={text} />
                  </li>
                ))}
              </ul>
            ),
          )}
        </section>
      ))}
    </section>
  </Modal>
);
