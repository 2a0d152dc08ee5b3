import { useEffect, useState, useSyncExternalStore } from 'react';
import { providerChoices } from '../../ai/providerChoices.ts';
import { useApp } from '../../app/context.ts';
import { ipcInvoke } from '../../app/request.ts';
import { ImageModel } from './imageModel.ts';

/** The service and the model that a dialog has draw. */
export function useImageModel() {
  const { bundle } = useApp();
  const [choice] = useState(
    () => new ImageModel(providerChoices(bundle), { request: ipcInvoke, storage: localStorage }),
  );
  const view = useSyncExternalStore(choice.subscribe, choice.getView);
  useEffect(() => void choice.load(), [choice]);
  const { providers, provider, setProviderId, setModel } = choice;
  return { ...view, providers, provider, setProviderId, setModel };
}
