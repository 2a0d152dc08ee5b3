import type { Manifest, PictureResolution } from '../../../shared/book/types.ts';
import { type LayoutContext, runLayout, withoutIndex } from '../layoutRun.ts';
import type { ImageOp } from '../pages.ts';
import { effectivePpi } from './printImages/index.ts';
import { type StoredSize, storedSize } from './storedSize.ts';

/** How sharp the pictures of a book print, in the order of their first use. */
export async function pictureResolution(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  rawOpts: unknown,
  context: LayoutContext = {},
): Promise<PictureResolution[]> {
  const { result } = await runLayout(m, texts, withoutIndex(rawOpts), context);
  const sizes = new Map<string, StoredSize | undefined>();
  const found = new Map<string, PictureResolution>();
  for (const op of result.L.pages.flatMap((page) => page.ops)) {
    if (op.t !== 'image') continue;
    if (!sizes.has(op.file)) sizes.set(op.file, storedSize(op.file));
    const size = sizes.get(op.file);
    if (!size) continue;
    const ppi = printedPpi(size, op);
    const { width, height } = size;
    const known = found.get(op.src) ?? { src: op.src, width, height, ppi, minPpi: ppi };
    found.set(op.src, { ...known, ppi: Math.max(known.ppi, ppi), minPpi: Math.min(known.minPpi, ppi) });
  }
  const rounded = (ppi: number) => Math.round(ppi * 10) / 10;
  return Array.from(found.values(), (one) => ({ ...one, ppi: rounded(one.ppi), minPpi: rounded(one.minPpi) }));
}

const printedPpi = (size: StoredSize, { w, h }: Pick<ImageOp, 'w' | 'h'>): number =>
  size.isTurned ? effectivePpi(size, h, w) : effectivePpi(size, w, h);
