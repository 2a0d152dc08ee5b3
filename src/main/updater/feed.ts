import { FAILSAFE_SCHEMA, load } from 'js-yaml';
import { recordOf, stringOf } from '../../shared/book/values.ts';
import { fetchText } from './fetchText.ts';

/** What a server offers. All of it is foreign and has been checked. */
export interface Release {
  version: string;
  releaseDate: string;
  notes: string;
  /** The address of the installer, in the server's own folder. */
  url: string;
  size: number;
  /** In hexadecimal digits. */
  sha512: string;
}

const MOST_BYTES = 1024 * 1024;
const MOST_NOTES = 100;
const LONGEST_NOTE = 20_000;
/** Far more than the program will ever take; a disk must not fill up with what a server sends. */
const LARGEST_INSTALLER = 2 ** 31;

/** Reads which version lies in a server's folder. Undefined when its file tells of none. */
export async function readFeed(folder: string, signal: AbortSignal): Promise<Release | undefined> {
  return releaseIn(await fetchText(`${folder}/latest.yml`, MOST_BYTES, signal), folder);
}

/** Every value stays the text that it is: a version is no number. */
function releaseIn(yaml: string, folder: string): Release | undefined {
  const { version, releaseDate, notes, files } = recordOf(load(yaml, { schema: FAILSAFE_SCHEMA, maxAliases: 0 }));
  if (version === undefined) return undefined;
  const { name, size: digits, sha512 } = recordOf(Array.isArray(files) ? files[0] : undefined);
  const size = Number(digits);
  const isSound =
    /^\d{1,6}\.\d{1,6}\.\d{1,6}$/.test(stringOf(version)) &&
    /^\w[\w .()+-]{0,200}$/.test(stringOf(name)) &&
    /^[0-9a-f]{128}$/i.test(stringOf(sha512)) &&
    Number.isInteger(size) &&
    size > 0 &&
    size <= LARGEST_INSTALLER;
  if (!isSound) throw new Error('latest.yml is damaged');
  return {
    version: stringOf(version),
    releaseDate: stringOf(releaseDate).slice(0, 40),
    notes: notesOf(notes),
    url: `${folder}/${encodeURIComponent(stringOf(name))}`,
    size,
    sha512: stringOf(sha512).toLowerCase(),
  };
}

/** One text, or a list of those of several versions. */
function notesOf(notes: unknown): string {
  const all = Array.isArray(notes) ? notes.slice(0, MOST_NOTES).map((entry) => recordOf(entry).note) : [notes];
  return all
    .map((note) => stringOf(note).slice(0, LONGEST_NOTE).trim())
    .filter(Boolean)
    .join('\n\n');
}
