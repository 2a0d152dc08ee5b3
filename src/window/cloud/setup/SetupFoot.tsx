import type { ReactNode } from 'react';
import { Icon } from '../../kit/Icon.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { useCloudStatus } from '../cloudStatus.ts';
import type { CloudSetup, SetupStep, SetupView } from './cloudSetup.ts';

/** What the main button says; it sends the form. */
const MAIN: Partial<Record<SetupStep, ReactNode>> = {
  intro: (
    <>
      <Icon name="cloud" />
      Connect Google Drive
    </>
  ),
  create: 'Continue',
  recovery: (
    <>
      <Icon name="cloudLock" />
      Start syncing
    </>
  ),
  join: 'Unlock and sync',
  failed: 'Try again',
};

interface SetupFootProps {
  setup: CloudSetup;
  view: SetupView;
  form: string;
}

export function SetupFoot({ setup, view: { step, isBusy }, form }: SetupFootProps) {
  useCloudStatus(); // which tells whether the dialog can be left
  const button = (label: string, onClick: () => void, { disabled = false, quiet = false } = {}) => (
    <button type="button" className={quiet ? 'btn quiet' : 'btn'} disabled={disabled} onClick={onClick}>
      {label}
    </button>
  );
  if (step === 'syncing' || step === 'joining')
    return (
      <>
        {!setup.canLeave && button('Cancel', setup.cancel)}
        {button('Continue in the background', setup.leaveInBackground, { disabled: !setup.canLeave })}
      </>
    );
  return (
    <>
      {step === 'failed' && (
        <>
          {button('Turn off cloud sync', setup.turnOff, { disabled: isBusy, quiet: true })}
          <span className="gap" />
          {button('Close', setup.cancel, { disabled: isBusy })}
        </>
      )}
      {['intro', 'create', 'join'].includes(step) && button('Cancel', setup.cancel)}
      <button type="submit" form={form} className="btn main" disabled={!setup.canGoOn}>
        {isBusy && step === 'create' && <Spinner />}
        {MAIN[step]}
      </button>
    </>
  );
}
