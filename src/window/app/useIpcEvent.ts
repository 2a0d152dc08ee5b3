import { useEffect, useEffectEvent } from 'react';
import type { EventArgs, EventName } from '../../shared/channels/index.ts';
import { ipcOn } from './request.ts';

/** While the component is shown, hands each such event to the listener of its latest drawing. */
export function useIpcEvent<E extends EventName>(event: E, listener: (...payload: EventArgs<E>) => void): void {
  const latest = useEffectEvent(listener);
  useEffect(() => ipcOn(event, (...payload) => latest(...payload)), [event]);
}
