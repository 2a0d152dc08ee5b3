import { extname, join } from 'node:path';
import { imageSize } from '../../shared/book/images/index.ts';
import type { Serve } from '../../shell/index.ts';
import { readWhole } from '../disk.ts';
import type { PictureBox } from '../library/host.ts';
import type { Library } from '../library/index.ts';
import { gate } from '../parallel.ts';
import { PICKED, takePicked } from './pickedFiles.ts';

/** The window's own pages. No such address exists outside: the main process answers it. */
export const ORIGIN = 'https://studio.invalid';
const PAGES = join(import.meta.dirname, '../../../build/window');

/** The window that shows a print PDF has an origin of its own, which holds nothing but its page and the document. */
export const PREVIEW_ORIGIN = 'https://preview.invalid';
const PREVIEW_PAGE = join(import.meta.dirname, '../../../build/preview');
/**
 * The start-up screen, a page in one file. The browser remembers for each origin how far the writer has zoomed in, and this
 * page must fit its window.
 */
export const SPLASH_ORIGIN = 'https://start.invalid';
const SPLASH_PAGE = join(import.meta.dirname, '../../../build/splash/index.html');

/** The PDFs that are shown, by the ids in their addresses. */
export const previewDocuments = new Map<string, string>();

/** The file behind an address of the preview window: a document that is shown, or part of its page. */
function previewFile(pathname: string): string {
  const id = /^\/doc\/([0-9a-f]{16})\.pdf$/.exec(pathname)?.[1];
  if (id) return previewDocuments.get(id)!;
  const name = /^\/([\w-]+\.(?:html|css|js|ttf))$/.exec(pathname)?.[1];
  return join(PREVIEW_PAGE, name!);
}

/** A document that goes with its window, or a file that is read once. The browser would keep both on the disk for good. */
const isPassing = ({ origin, pathname }: URL): boolean =>
  origin === PREVIEW_ORIGIN ? pathname.startsWith('/doc/') : pathname.startsWith(`/${PICKED}/`);

/** The file behind an address of a page's own. */
function ownFile({ origin, pathname }: URL, parts: string[]): string | undefined {
  if (origin === SPLASH_ORIGIN) return SPLASH_PAGE;
  return origin === PREVIEW_ORIGIN ? previewFile(pathname) : pageFile(parts);
}

/** The only addresses that a page may load. */
export const ALLOWED_ADDRESSES =
  /^(https:\/\/(studio|preview|start)\.invalid\/|(bookcover|bookimg):\/\/book\/|charimg:\/\/set\/)/;

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.pdf': 'application/pdf',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.bmp': 'image/bmp',
};

/** Finds the picture behind an address from the parts of its path; null for none. */
const PICTURES: Record<string, (library: Library, ...parts: string[]) => Promise<string | null> | null> = {
  'bookcover:': (library, id = '') => library.coverFile(id),
  'bookimg:': (library, id = '', ...path) => library.imageFile(id, path.join('/')),
  'charimg:': ({ characters }, kind, id = '', name = '') =>
    kind === 'book' || kind === 'series' ? characters.portraitFile({ kind, id }, name) : null,
};

/** The largest picture that the page is given. As it is shown, it takes a hundred times the room of its file, or more. */
const LARGEST: PictureBox = { width: 5000, height: 5000 };
/** A picture that is hardly larger than asked for is shown as it is. */
const SLACK = 1.5;
/** Pictures made smaller at once. Each takes one of the threads that read files, too. */
const shrinking = gate(3);

interface Shown {
  data: Uint8Array<ArrayBuffer>;
  ending: string;
}

const wholeFile = async (file: string): Promise<Shown> => ({ data: await readWhole(file), ending: extname(file) });

/**
 * A picture as the page gets it, no larger than `box`. Its dimensions decide, not its bytes: a file of a few kilobytes can
 * hold more pixels than the browser has room for.
 */
async function shownPicture({ host }: Library, file: string, box: PictureBox): Promise<Shown> {
  const whole = await wholeFile(file);
  const { data } = whole;
  const isHarmless = ({ width, height }: PictureBox) => width > 0 && width * height <= LARGEST.width * LARGEST.height;
  const fits = (size: PictureBox) =>
    isHarmless(size) && size.width <= SLACK * box.width && size.height <= SLACK * box.height;
  const stored = imageSize(data);
  if (fits(stored)) return whole;
  const picture = await host.pictures.decode(data);
  const size = picture ?? stored;
  if (fits(size)) return whole;
  try {
    return await picture!.fitInto(box);
  } catch (error) {
    if (isHarmless(size)) return whole; // a damaged one shows what is left of it
    throw error;
  }
}

/** A built page, or the file that the writer has picked for it. */
const pageFile = (parts: string[]): string | undefined =>
  parts[0] === PICKED ? takePicked(parts[1]) : join(PAGES, ...parts);

/** The size that an address asks for: `?width=` and `?height=` behind it are the most that the page can show. */
function boxOf({ searchParams }: URL): PictureBox {
  const most = (side: 'width' | 'height') => Math.min(Number(searchParams.get(side)) || LARGEST[side], LARGEST[side]);
  return { width: most('width'), height: most('height') };
}

/**
 * Answers the addresses of the windows: the built pages at once, pictures of books and casts from the library, in smaller
 * copies where those will do. Hundreds of whole covers would keep the window busy for a minute.
 */
export function serveFiles(library: Promise<Library>): Serve {
  const pictureAt = async (address: URL, parts: string[]) => {
    const file = await PICTURES[address.protocol]!(await library, ...parts.map(decodeURIComponent));
    return shownPicture(await library, file!, boxOf(address));
  };
  return async ({ url }) => {
    try {
      const address = new URL(url);
      const parts = address.pathname.split('/').filter(Boolean);
      const { data, ending } =
        address.protocol === 'https:'
          ? await wholeFile(ownFile(address, parts)!)
          : await shrinking(() => pictureAt(address, parts));
      const type = TYPES[ending.toLowerCase()] ?? 'application/octet-stream';
      return new Response(data, {
        headers: { 'content-type': type, ...(isPassing(address) && { 'cache-control': 'no-store' }) },
      });
    } catch {
      return new Response('Not found', { status: 404 }); // the page shows its own placeholder
    }
  };
}
