import { useEffect, useState } from 'react';
import { messageOf } from '../app/request.ts';
import { type CitationEngine, citationEngine } from './citationEngine.ts';

/** The engine for a screen; null while it is being made, when it is not enabled, or when making it failed. */
export function useCitationEngine(format: string, lang: string, enabled = true): CitationEngine | null {
  const [engine, setEngine] = useState<CitationEngine | null>(null);
  useEffect(() => {
    let isWanted = enabled;
    if (enabled)
      citationEngine(format, lang).then(
        (made) => isWanted && setEngine(made),
        (error) => console.warn('[citations] style', format, messageOf(error)),
      );
    return () => {
      isWanted = false;
      setEngine(null);
    };
  }, [format, lang, enabled]);
  return engine;
}
