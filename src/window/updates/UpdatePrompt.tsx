import { useEffect, useState, useSyncExternalStore } from 'react';
import { useApp } from '../app/context.ts';
import { flushAll } from '../app/flush.ts';
import { later } from '../app/later.ts';
import { ipcInvoke } from '../app/request.ts';
import { useIpcEvent } from '../app/useIpcEvent.ts';
import { useToast } from '../kit/toast.ts';
import { useUnasked } from '../kit/unasked.ts';
import { type Prompt, type PromptView, UpdatePrompts } from './updatePrompts.ts';

/** What each prompt is given. */
export interface PromptProps {
  prompts: UpdatePrompts;
  view: PromptView;
}

const DIALOGS = {
  available: later<PromptProps>(async () => (await import('./UpdateAvailable.tsx')).UpdateAvailable),
  euUnavailable: later<PromptProps>(async () => (await import('./EuServerUnavailable.tsx')).EuServerUnavailableDialog),
  notInstalled: later<PromptProps>(async () => (await import('./NotInstalled.tsx')).NotInstalledDialog),
  stale: later<PromptProps>(async () => (await import('./StaleUpdates.tsx')).StaleUpdatesDialog),
};

/** Always there. Shows what there is to decide about updates, one thing at a time. */
export function UpdatePrompt() {
  const toast = useToast();
  const { saveSettings } = useApp();
  const [prompts] = useState(() => new UpdatePrompts({ invoke: ipcInvoke, toast, saveSettings, flushAll }));
  const view = useSyncExternalStore(prompts.subscribe, prompts.getView);
  const { prompt, isUnasked } = view;
  const isLetIn = useUnasked(!!prompt && isUnasked);

  useEffect(() => {
    void prompts.takePending();
    const take = ({ detail }: Event & { detail?: unknown }) =>
      prompts.open({ kind: 'available', ...(detail as object) } as Prompt);
    window.addEventListener('ml-update-available', take);
    return () => window.removeEventListener('ml-update-available', take);
  }, [prompts]);
  useIpcEvent('update:available', (payload) => prompts.take({ event: 'update:available', payload }));
  useIpcEvent('update:euUnavailable', (payload) => prompts.take({ event: 'update:euUnavailable', payload }));
  useIpcEvent('update:notInstalled', (payload) => prompts.take({ event: 'update:notInstalled', payload }));
  useIpcEvent('update:stale', (payload) => prompts.take({ event: 'update:stale', payload }));
  useIpcEvent('update:checkNow', () => void prompts.checkForUpdates());
  useIpcEvent('update:progress', ({ percent }) => prompts.noteProgress(percent));

  if (!prompt || (isUnasked && !isLetIn)) return null;
  const Dialog = DIALOGS[prompt.kind];
  return <Dialog prompts={prompts} view={view} />;
}
