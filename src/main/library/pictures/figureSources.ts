import { mdToBlocks } from '../../../shared/book/markdown/index.ts';

/** The pictures that chapters name, in the order of first use. Most chapters have none, and are not read for one. */
export const figureSources = (texts: Readonly<Record<string, string>>): Set<string> =>
  new Set(
    Object.values(texts)
      .filter((text) => text.includes('!['))
      .flatMap((text) => mdToBlocks(text))
      .flatMap((block) => (block.type === 'figure' && block.figure.src ? block.figure.src : [])),
  );
