import { formatCount } from '../app/format.ts';
import { Icon } from '../kit/Icon.tsx';
import { Modal } from '../kit/Modal.tsx';
import { chaptersSummary, differences, type ReplacingView } from './replacing.ts';

interface CompareStepProps {
  title: string;
  bookTitle: string;
  sourceName: string;
  view: ReplacingView;
  onClose: () => void;
  onContinue: () => void;
}

function dateText(stamp: string): string {
  const date = new Date(stamp);
  return date.getTime() ? date.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' }) : '—';
}

/** Lays the book's text and the new one side by side, lest the wrong file replaces a book. */
export function CompareStep({ title, bookTitle, sourceName, view, onClose, onContinue }: CompareStepProps) {
  const [current, next] = [view.current!, view.next!];
  const found = differences(view);
  const missing = <i className="muted">not in the file</i>;
  return (
    <Modal
      title={title}
      width={680}
      className="import"
      closeOnOverlay={false}
      onClose={onClose}
      footer={
        <>
          <button type="button" className="btn" onClick={onClose}>
            Cancel
          </button>
          <button type="button" className="btn main" data-autofocus onClick={onContinue}>
            Continue
          </button>
        </>
      }
    >
      <div className="flow">
        <p className="message">
          The manuscript of “{bookTitle}” will be replaced with <b>{sourceName}</b>.
        </p>
        <table className="table compare">
          <thead>
            <tr>
              <td />
              <th scope="col">Current manuscript</th>
              <th scope="col">New manuscript</th>
            </tr>
          </thead>
          <tbody>
            <tr>
              <th scope="row">Title</th>
              <td className="book-title">{current.title}</td>
              <td className="book-title">{next.title || missing}</td>
            </tr>
            <tr>
              <th scope="row">Author</th>
              <td>{current.author || '—'}</td>
              <td>{next.author || missing}</td>
            </tr>
            <tr>
              <th scope="row">Words</th>
              <td>{formatCount(current.words)}</td>
              <td>{formatCount(next.words)}</td>
            </tr>
            <tr>
              <th scope="row">Chapters</th>
              <td>{chaptersSummary(current)}</td>
              <td>{chaptersSummary(next)}</td>
            </tr>
            <tr>
              <th scope="row">Date</th>
              <td>Last changed {dateText(current.modified)}</td>
              <td>File saved {dateText(next.modified)}</td>
            </tr>
          </tbody>
        </table>
        {found.length > 0 && (
          <div className="banner warn" role="alert">
            <Icon name="alert" />
            <div>
              <p>
                <b>These manuscripts look very different.</b> Check that this is the right file.
              </p>
              <ul>
                {found.map((difference) => (
                  <li key={difference}>{difference}</li>
                ))}
              </ul>
            </div>
          </div>
        )}
        <p className="small muted">
          Nothing is replaced yet: next you check the chapters, choose how to keep the current manuscript, and check the
          book’s details.
        </p>
      </div>
    </Modal>
  );
}
