import { fileSize } from '../../disk.ts';
import { figureSources } from '../../library/pictures/figureSources.ts';
import { mapParallel } from '../../parallel.ts';
import { pathInside } from '../../pathInside.ts';

const ASKED_AT_ONCE = 4;

/**
 * The pictures of a book that are no files to read, or lie on a drive that does not answer. The layout measures pictures
 * without a pause, and would wait for these for ever.
 */
export async function picturesOutOfReach(
  folder: string | undefined,
  texts: Readonly<Record<string, string>>,
): Promise<string[]> {
  if (!folder) return [];
  const isOut = async (src: string) => {
    const file = pathInside(folder, src);
    return !file || (await fileSize(file).catch(() => null)) === null;
  };
  const sources = [...figureSources(texts)];
  const areOut = await mapParallel(sources, ASKED_AT_ONCE, isOut);
  return sources.filter((_, at) => areOut[at]);
}
