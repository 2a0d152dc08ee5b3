import { readFile } from 'node:fs/promises';
import { BANNER_TEXT, PRODUCT_URL } from '../../shared/brand.ts';

/** The program's mark and its words, which an export carries as one link. */
export interface ExportBanner {
  readonly text: string;
  readonly url: string;
  /** The mark as a PNG of 128 pixels, and of 48 where it shows at its own size. */
  readonly png: Uint8Array;
  readonly small: Uint8Array;
}

const BANNER_LOGO = 'banner-logo.png';
const BANNER_LOGO_SMALL = 'banner-logo-48.png';

export async function loadBanner(): Promise<ExportBanner> {
  const load = (name: string) => readFile(new URL(`../assets/${name}`, import.meta.url));
  const [png, small] = await Promise.all([load(BANNER_LOGO), load(BANNER_LOGO_SMALL)]);
  return { text: BANNER_TEXT, url: PRODUCT_URL, png, small };
}
