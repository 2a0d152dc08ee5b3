import { same } from '../../shared/book/json.ts';
import type { Manifest } from '../../shared/book/types.ts';
import type { ForeignText, OverwrittenData } from '../../shared/library/types.ts';
import type { ToastOptions } from '../kit/toast.ts';

/** A notice as it is shown. */
export type Notice = [message: string, options: ToastOptions];

const OLD_FORMAT: ToastOptions = { title: 'Older text format' };
const LONG = 15_000;
const MOST_NAMES = 5;

/** "One, Two and Three"; beyond five names, how many more there are. */
function listOf(names: string[]): string {
  const shown = names.slice(0, MOST_NAMES);
  const last = names.length > MOST_NAMES ? `${names.length - MOST_NAMES} more` : shown.pop();
  return shown.length ? `${shown.join(', ')} and ${last}` : (last ?? '');
}

const headingsOf = (texts: ForeignText[]) => texts.map(({ heading }) => heading);

export const adoptedNotice = (titles: string[]): Notice => [
  `Added from disk: ${titles.length > MOST_NAMES ? listOf(titles) : titles.join(', ')}`,
  { title: 'New chapter files found' },
];

/** A sync service found that two computers had changed a text. The book, or its cast, goes on with the text's own file. */
export function syncCopiesNotice(files: string[], showInFolder: () => void, text = 'chapter'): Notice {
  const names = listOf(files.map((file) => `“${file.replace(/^.*[\\/]/, '')}”`));
  const [are, they] = files.length === 1 ? ['is a copy', 'It is'] : ['are copies', 'They are'];
  return [
    `${names} ${are} that a sync service made when a ${text} was changed on two computers. ${they} not part of the book. Take over what you need, then delete ${files.length === 1 ? 'it' : 'them'}.`,
    { title: `Copies of ${text}s found`, timeout: 0, action: { label: 'Show in folder', onClick: showInFolder } },
  ];
}

/** Another program put back an older version of what the writer had saved beside the chapters. */
export const overwrittenNotice = (losses: OverwrittenData[], showInFolder: () => void): Notice => [
  `Another program changed what you had saved in this book: ${losses.map(({ what }) => what).join('; ')}. Your version is kept in the book folder’s .versions folder.`,
  { title: 'Changed outside Marrowleaf', timeout: 0, action: { label: 'Show in folder', onClick: showInFolder } },
];

/** Another program wrote back older texts of chapters. It may be told when the writer is in another book already. */
export const lostTextNotice = (book: string, chapters: OverwrittenData[], showInFolder: () => void): Notice => [
  `Another program took whole paragraphs of yours out of ${listOf([...new Set(chapters.map(({ what }) => `“${what}”`))])} in your book “${book}”. Your texts are kept in the book folder’s .versions folder.`,
  { title: 'Changed outside Marrowleaf', timeout: 0, action: { label: 'Show in folder', onClick: showInFolder } },
];

/** The book's record as it was known and as it was read since. */
export interface RecordNews {
  before: Manifest | undefined;
  after: Manifest;
  /** In between, the writer was told that it cannot be read. */
  wasBroken: boolean;
}

/** Another program wrote the book's record. That is no news when it says what it said before, and could be read then. */
export function recordNotice({ before, after, wasBroken }: RecordNews): Notice | undefined {
  const treeOf = ({ front, body, back }: Manifest) => [front, body, back];
  // A record without dates gets new ones each time it is read.
  const contentOf = ({ created, modified, ...content }: Manifest) => content;
  if (!before) return undefined;
  if (!same(treeOf(before), treeOf(after)))
    return ['The book structure was changed on disk and has been reloaded.', {}];
  if (!wasBroken && same(contentOf(before), contentOf(after))) return undefined;
  return ['This book was changed outside Marrowleaf and has been reloaded.', {}];
}

/** Another program left a record that cannot be read, as after a merge. `message` says what to do about it. */
export const damagedNotice = (message: string): Notice => [
  `${message} Until then your chapters are saved as always, but their list and the book’s details stay as they are.`,
  { kind: 'error', title: 'The book’s record cannot be read', timeout: LONG },
];

export function convertedNotice(texts: ForeignText[]): Notice {
  const list = listOf(headingsOf(texts));
  const message =
    texts.length === 1
      ? `“${list}” was saved in an older text format, so Marrowleaf converted it to the standard one (UTF-8). If any letters or symbols look wrong, the original file is in the book folder’s .versions folder.`
      : `These chapters were saved in an older text format, so Marrowleaf converted them to the standard one (UTF-8): ${list}. If any letters or symbols look wrong, the original files are in the book folder’s .versions folder.`;
  return [message, { title: 'Chapter files converted', timeout: LONG }];
}

export function unsureNotice(texts: ForeignText[]): Notice {
  const list = listOf(headingsOf(texts).map((heading) => `“${heading}”`));
  const [verb, each, which] = texts.length > 1 ? ['were', 'Each is', 'that chapter'] : ['was', 'It is', 'the chapter'];
  return [
    `${list} ${verb} saved in an older text format, or in several mixed together, so Marrowleaf may show some letters or symbols wrong: check them before you edit. ${each} saved in the standard format (UTF-8) the next time you save ${which}, keeping the original file in the book folder’s .versions folder.`,
    { ...OLD_FORMAT, timeout: LONG },
  ];
}

/** Another program saved a chapter in an older text format while the book is open. */
export function savedElsewhereNotice(heading: string | undefined, isUnsure: boolean): Notice {
  const name = heading ? `“${heading}”` : 'a chapter';
  const message = isUnsure
    ? `Another program just saved ${name} in an older text format, or in several mixed together, so Marrowleaf may show some letters or symbols wrong: check them before you edit the chapter. It is saved in the standard format (UTF-8) the next time the chapter is saved, keeping the original file in the book folder’s .versions folder.`
    : `Another program just saved ${name} in an older text format. Marrowleaf shows it correctly and saves it in the standard format (UTF-8) the next time the chapter is saved, keeping the original file in the book folder’s .versions folder.`;
  return [message, OLD_FORMAT];
}
