import { relative, resolve, sep, win32 } from 'node:path';
import { IMAGE_DIR } from '../shared/book/images/index.ts';

// It loads nothing else of the library, since the thread that typesets needs no more of it.

const DEVICE_NAME = /^(con|prn|aux|nul|com\d|lpt\d)$/i;
/** On Windows a colon opens a hidden stream of a file, and the other signs are in no name. */
const IN_NO_NAME = sep === '\\' ? /[<>:"|?*]|\p{Cc}/u : /\0/;

/** Whether Windows takes a name for a device, whatever ending follows it. */
export const isDeviceName = (name: string): boolean => DEVICE_NAME.test(name.split('.', 1)[0]!.trim());

/**
 * The one way from a path that a record, a request, an archive or the cloud names to a path on disk: null unless it
 * lies inside `folder`. Either slash separates folders.
 */
export function pathInside(folder: string, stored: string): string | null {
  const local = stored.replaceAll('\\', '/');
  if (win32.parse(local).root) return null;
  const path = resolve(folder, local);
  const names = relative(folder, path).split(sep);
  const outside = names[0] === '' || names[0] === '..';
  return outside || names.some((name) => IN_NO_NAME.test(name) || isDeviceName(name)) ? null : path;
}

/** The same for a picture that a chapter names: null unless it lies among the book's pictures. */
export function pictureInside(bookDir: string, src: string): string | null {
  const file = pathInside(bookDir, src);
  const [folder, name] = file ? relative(bookDir, file).split(sep) : [];
  return folder === IMAGE_DIR && name ? file : null;
}
