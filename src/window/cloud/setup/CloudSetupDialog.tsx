import '../cloud.css';
import { type FormEvent, useEffect, useId, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { ipcInvoke } from '../../app/request.ts';
import { ErrorBanner } from '../../kit/ErrorBanner.tsx';
import { Modal } from '../../kit/Modal.tsx';
import { useToast } from '../../kit/toast.ts';
import { cloudStatus } from '../cloudStatus.ts';
import { CloudSetup, type SetupStep } from './cloudSetup.ts';
import { SetupFoot } from './SetupFoot.tsx';
import { CreateStep, FailedStep, IntroStep, JoinStep, RecoveryStep, SyncStep } from './steps.tsx';

const BODIES = {
  intro: IntroStep,
  create: CreateStep,
  recovery: RecoveryStep,
  join: JoinStep,
  syncing: SyncStep,
  joining: SyncStep,
  failed: FailedStep,
};
/** These end in their own time. */
const HELD: SetupStep[] = ['recovery', 'syncing', 'joining'];

/** Leads through the sign-in, the password and the first sync. */
export function CloudSetupDialog({ onClose }: { onClose: () => void }) {
  const toast = useToast();
  const [setup] = useState(() => new CloudSetup({ invoke: ipcInvoke, status: cloudStatus, toast, onClose }));
  const view = useSyncExternalStore(setup.subscribe, setup.getView);
  useEffect(() => setup.open(), [setup]);
  const form = useId();
  const body = useRef<HTMLFormElement>(null);
  const { step, isBusy, error } = view;

  // The button that led here is gone, and the focus with it.
  const [firstStep] = useState(step);
  useLayoutEffect(() => {
    if (step === firstStep) return;
    const field = body.current!.querySelector<HTMLElement>('[data-autofocus]');
    (field ?? body.current!.closest<HTMLElement>('.modal')!).focus();
  }, [step, firstStep]);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    void setup.goOn();
  };
  const Body = BODIES[step];
  return (
    <Modal
      title="Set up cloud sync"
      width={560}
      closeOnOverlay={false}
      onClose={isBusy || HELD.includes(step) ? undefined : setup.cancel}
      {...(step === 'failed' && { dirty: false })}
      footer={<SetupFoot setup={setup} view={view} form={form} />}
    >
      <form id={form} ref={body} className="flow" onSubmit={submit}>
        <Body setup={setup} view={view} />
        <ErrorBanner>{error}</ErrorBanner>
      </form>
    </Modal>
  );
}
