import { extname, join } from 'node:path';
import type { Serve } from '../../shell/index.ts';
import { fileSize, readWhole } from '../disk.ts';
import type { Library } from '../library/index.ts';
import { gate } from '../library/parallel.ts';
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

/** Smaller files are small pictures. */
const LARGE = 100_000;
/** Pictures made smaller at once. Each takes one of the four threads that read files, too. */
const shrinking = gate(3);

/** A copy of a picture that is no taller than `height`; nothing when it is small already, or cannot be read. */
async function smallCopy(
  { host }: Library,
  file: string,
  height: number,
): Promise<Uint8Array<ArrayBuffer> | undefined> {
  if (((await fileSize(file)) ?? 0) < LARGE) return undefined;
  const picture = await host.pictures.decode(await readWhole(file));
  if (!picture || picture.height <= height) return undefined;
  return picture.toJpeg({ quality: 85, height }).catch(() => undefined); // a damaged one shows what is left of it
}

/** A built page, or the file that the writer has picked for it. */
const pageFile = (parts: string[]): string | undefined =>
  parts[0] === PICKED ? takePicked(parts[1]) : join(PAGES, ...parts);

/**
 * Answers the addresses of the windows: the built pages at once, pictures of books and casts from the library. `?height=`
 * behind a picture's address asks for a smaller copy: hundreds of whole covers would keep the window busy for a minute.
 */
export function serveFiles(library: Promise<Library>): Serve {
  return async ({ url }) => {
    try {
      const address = new URL(url);
      const { protocol, searchParams } = address;
      const parts = address.pathname.split('/').filter(Boolean);
      const file =
        protocol === 'https:'
          ? ownFile(address, parts)
          : await PICTURES[protocol]!(await library, ...parts.map(decodeURIComponent));
      const height = Number(searchParams.get('height'));
      const copy = height > 0 && (await shrinking(async () => smallCopy(await library, file!, height)));
      const type = TYPES[copy ? '.jpg' : extname(file!).toLowerCase()] ?? 'application/octet-stream';
      return new Response(copy || (await readWhole(file!)), {
        headers: { 'content-type': type, ...(isPassing(address) && { 'cache-control': 'no-store' }) },
      });
    } catch {
      return new Response('Not found', { status: 404 }); // the page shows its own placeholder
    }
  };
}
