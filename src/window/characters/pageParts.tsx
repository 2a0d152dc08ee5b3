import type { EntryFault } from '../../shared/characters/answers.ts';
import { ErrorBanner } from '../kit/ErrorBanner.tsx';
import { Icon } from '../kit/Icon.tsx';
import { keepPlace } from './keepPlace.ts';
import type { PageSaving, PageStatus } from './pageSaving.ts';

const SAVE_STATE_LABELS: Record<PageStatus, string> = {
  saved: 'Saved',
  dirty: 'Not saved yet',
  saving: 'Saving…',
  conflict: 'Not saved',
  error: 'Not saved',
};

type Page = Pick<PageSaving, 'getView' | 'keepMine' | 'useOther'>;

export const SaveState = ({ page }: { page: Page }) => (
  <span role="status">{SAVE_STATE_LABELS[page.getView().status]}</span>
);

interface SaveBannersProps {
  page: Page;
  /** The page shows the text of the other program now. */
  onOther?: (text: string) => void;
}

/** Why the page is not saved, and the choice between two versions of it. */
export function SaveBanners({ page, onOther }: SaveBannersProps) {
  const { problem, conflict } = page.getView();
  const useOther = async () => {
    const text = await page.useOther();
    if (text !== undefined) keepPlace(() => onOther?.(text));
  };
  return (
    <div className="alerts">
      <ErrorBanner kind="danger">{problem}</ErrorBanner>
      {conflict && (
        <div className="banner warn" role="alert">
          <Icon name="alert" />
          <div>
            <p>
              <b>Changed in two places.</b> Another program or computer changed this file while you were editing it.
              Your text is kept{conflict.kept && ` in ${conflict.kept}`} until you choose.
            </p>
            <div className="row">
              <button type="button" className="btn small" onClick={useOther}>
                Use the other version
              </button>
              <button type="button" className="btn main small" onClick={page.keepMine}>
                Keep my version
              </button>
            </div>
          </div>
        </div>
      )}
    </div>
  );
}

interface EntryFaultsProps {
  errors: readonly EntryFault[];
  warnings: readonly EntryFault[];
}

export const EntryFaults = ({ errors, warnings }: EntryFaultsProps) => (
  <FaultList
    title={errors.length ? 'This entry doesn’t match the format yet.' : 'Worth a look.'}
    faults={[...errors, ...warnings]}
  />
);

export const FaultList = ({ title, faults }: { title: string; faults: readonly { message: string }[] }) =>
  faults.length > 0 && (
    <div className="banner warn">
      <Icon name="alert" />
      <div>
        <b>{title}</b>
        <ul>
          {faults.map(({ message }, at) => (
            <li key={at}>{message}</li>
          ))}
        </ul>
      </div>
    </div>
  );

/** In place of a page that cannot be read. */
export const ReadFailure = ({ message }: { message: string }) => (
  <div className="entry">
    <ErrorBanner kind="danger">{message}</ErrorBanner>
  </div>
);
