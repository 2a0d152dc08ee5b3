import { useEffect, useEffectEvent, useState } from 'react';
import { messageOf } from '../app/request.ts';

/** Reads what a page shows, once; the page is made anew for another one. */
export function usePageRead<Read>(read: () => Promise<Read>): { read?: Read; failure?: string } {
  const [result, setResult] = useState<{ read?: Read; failure?: string }>({});
  const ask = useEffectEvent(read);
  useEffect(() => {
    let isShown = true;
    ask().then(
      (read) => isShown && setResult({ read }),
      (error) => isShown && setResult({ failure: messageOf(error) }),
    );
    return () => {
      isShown = false;
    };
  }, []);
  return result;
}
