import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { Serve } from '../../shell/index.ts';
import type { Program } from './program.ts';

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

/** Finds the file behind an address from the parts of its path, still encoded; null for none. */
type Finder = (parts: string[]) => string | null | Promise<string | null>;

/** Answers the addresses of the windows: the built pages, and the pictures of books and casts by their ids. */
export function serveFiles({ library }: Pick<Program, 'library'>): Serve {
  const finders: Record<string, Finder> = {
    'https:': (parts) => join(PAGES, ...parts),
    'bookcover:': ([id = '']) => library.coverFile(id),
    'bookimg:': (parts) => {
      const [id = '', ...path] = parts.map(decodeURIComponent);
      return library.imageFile(id, path.join('/'));
    },
    'charimg:': (parts) => {
      const [kind, id = '', name = ''] = parts.map(decodeURIComponent);
      return kind === 'book' || kind === 'series' ? library.characters.portraitFile({ kind, id }, name) : null;
    },
  };
  return async ({ url }) => {
    try {
      const { protocol, pathname } = new URL(url);
      const file = await finders[protocol]!(pathname.split('/').filter(Boolean));
      const type = TYPES[extname(file!).toLowerCase()] ?? 'application/octet-stream';
      return new Response(await readFile(file!), { headers: { 'content-type': type } });
    } catch {
      return new Response('Not found', { status: 404 }); // the page shows its own placeholder
    }
  };
}
