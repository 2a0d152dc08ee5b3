import { useEffect, useState } from 'react';
import { ipcInvoke } from '../app/request.ts';
import { bookFontFamily, FALLBACK } from './bookFonts.ts';

/** The font families that show text as the print PDF sets it; a serif font of the screen until the font has loaded. */
export function useBookFont(id: string | undefined): string {
  const [loaded, setLoaded] = useState<{ id: string; family: string }>();
  useEffect(() => {
    let isWanted = true;
    if (id)
      void bookFontFamily(id, (wanted) => ipcInvoke('fonts:data', wanted)).then((family) => {
        if (isWanted && family) setLoaded({ id, family });
      });
    return () => {
      isWanted = false;
    };
  }, [id]);
  return loaded?.id === id && loaded ? `"${loaded.family}", ${FALLBACK}` : FALLBACK;
}
