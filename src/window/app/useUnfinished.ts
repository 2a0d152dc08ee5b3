import { useEffect, useEffectEvent } from 'react';
import { registerFlush } from './flush.ts';

/** What the writer has typed into a dialog is theirs to let go of when the window closes; `what` names it. */
export function useUnfinished(what: string, isDirty: () => boolean): void {
  const unsaved = useEffectEvent(() => (isDirty() ? [{ what }] : undefined));
  useEffect(() => registerFlush(async () => unsaved()), []);
}
