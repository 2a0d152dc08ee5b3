import { extname, join } from 'node:path';
import type { Serve } from '../../shell/index.ts';
import { readWhole } from '../disk.ts';
import type { Library } from '../library/index.ts';

/** The window's own pages. No such address exists outside: the main process answers it. */
export const ORIGIN = 'https://studio.invalid';
const PAGES = join(import.meta.dirname, '../../../build/window');

/** The only addresses that a page may load. */
export const ALLOWED_ADDRESSES = /^(https:\/\/studio\.invalid\/|(bookcover|bookimg):\/\/book\/|charimg:\/\/set\/)/;

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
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

/** Answers the addresses of the windows: the built pages at once, pictures of books and casts from the library. */
export function serveFiles(library: Promise<Library>): Serve {
  return async ({ url }) => {
    try {
      const { protocol, pathname } = new URL(url);
      const parts = pathname.split('/').filter(Boolean);
      const file =
        protocol === 'https:'
          ? join(PAGES, ...parts)
          : await PICTURES[protocol]!(await library, ...parts.map(decodeURIComponent));
      const type = TYPES[extname(file!).toLowerCase()] ?? 'application/octet-stream';
      return new Response(await readWhole(file!), { headers: { 'content-type': type } });
    } catch {
      return new Response('Not found', { status: 404 }); // the page shows its own placeholder
    }
  };
}
