import { isRecord, stringOf } from '../../shared/book/values.ts';
import { RELEASE_NOTES } from '../../shared/releaseNotes/index.ts';
import type { ReleaseNote, ReleaseNotesResult } from '../../shared/update/types.ts';
import { messageOf } from '../libraryError.ts';
import { fetchText } from '../updater/fetchText.ts';

const LIMIT_MS = 8000;
/** All that is read of a list fits in; a longer one is no list of ours. */
const MOST_BYTES = 50 * 1024 * 1024;
const MOST_VERSIONS = 200;
const MOST_ITEMS = 100;

/** The notes of every version as the update folder at `base` has them, else those of this copy. It never fails. */
export async function releaseNotes(base: string): Promise<ReleaseNotesResult> {
  const page = base.startsWith('https://') ? `${base}/release-notes.html` : '';
  try {
    if (!base) throw new Error('no update address');
    const address = `${base}/release-notes.json?t=${Date.now()}`;
    const versions = cleanNotes(JSON.parse(await fetchText(address, MOST_BYTES, AbortSignal.timeout(LIMIT_MS))));
    if (!versions.length) throw new Error('empty');
    return { ok: true, versions, page };
  } catch (error) {
    return { ok: false, versions: [...RELEASE_NOTES], page, message: messageOf(error) };
  }
}

/** What a server says is foreign: every text and list has an end. */
function cleanNotes(data: unknown): ReleaseNote[] {
  const versions = isRecord(data) && Array.isArray(data.versions) ? data.versions.slice(0, MOST_VERSIONS) : [];
  return versions.filter(isRecord).flatMap(({ version, title, date, items }) => {
    const note = {
      version: stringOf(version).slice(0, 40),
      title: stringOf(title).slice(0, 300),
      date: stringOf(date).slice(0, 40),
      items: (Array.isArray(items) ? items.slice(0, MOST_ITEMS) : [])
        .map((item) => stringOf(item).slice(0, 2000))
        .filter(Boolean),
    };
    return note.version ? [note] : [];
  });
}
