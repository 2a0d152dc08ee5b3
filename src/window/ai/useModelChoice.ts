import { useEffect, useState, useSyncExternalStore } from 'react';
import type { ProviderChoice } from '../../shared/ai/types.ts';
import { ipcInvoke } from '../app/request.ts';
import { ModelChoice } from './modelChoice.ts';

/** The provider and model that a dialog asks, beginning with the preferred provider. `ModelPicker` shows them. */
export function useModelChoice(providers: readonly ProviderChoice[], preferred: string) {
  const [choice] = useState(() => new ModelChoice(providers, preferred, (id) => ipcInvoke('ai:listModels', id)));
  const view = useSyncExternalStore(choice.subscribe, choice.getView);
  useEffect(() => void choice.load(), [choice]);
  const { provider, setProviderId, setModel } = choice;
  return { ...view, provider, setProviderId, setModel };
}
