import { Refusal } from './answer.ts';
import type { DriveFile } from './files.ts';

const PAGE_LIMIT = 1000;
const SORT_KEYS = ['name', 'createdTime', 'modifiedTime'] as const;

/** Which files a search term of `q` finds. */
const TERMS: [RegExp, (file: DriveFile, ...values: string[]) => boolean][] = [
  [/^trashed *= *(true|false)$/, (file, value) => file.trashed === (value === 'true')],
  [/^name *= *'(.*)'$/, (file, name) => file.name === name],
  [/^name +contains +'(.*)'$/, (file, start) => file.name.startsWith(start!)],
  [/^mimeType *= *'(.*)'$/, (file, type) => file.mimeType === type],
  [/^'(.*)' +in +parents$/, (file, id) => id === 'appDataFolder' || file.parents.includes(id!)],
  [
    /^appProperties +has +\{ *key *= *'(.*)' +and +value *= *'(.*)' *\}$/,
    (file, key, value) => file.appProperties?.[key!] === value,
  ],
];

/** Answers lists of files, page by page. */
export class Lists {
  /** What is still to come, by the token of the next page. */
  #pages = new Map<string, DriveFile[]>();

  /** `files` is the Drive as this list shall see it. */
  answer(query: URLSearchParams, files: DriveFile[]): object {
    if (query.get('spaces') !== 'appDataFolder')
      throw new Refusal(
        403,
        'insufficientScopes',
        'The granted scopes do not give access to all of the requested spaces.',
        'spaces',
      );
    const size = Number(query.get('pageSize') ?? 100);
    if (!Number.isInteger(size) || size < 1 || size > PAGE_LIMIT)
      throw new Refusal(
        400,
        'invalidParameter',
        `Invalid value '${size}'. Values must be within the range: [1, 1000]`,
        'pageSize',
      );
    const token = query.get('pageToken');
    const rest = token ? this.#pages.get(token) : found(query, files);
    if (!rest) throw new Refusal(400, 'invalid', 'Invalid Value', 'pageToken');
    let nextPageToken: string | undefined;
    if (rest.length > size) {
      nextPageToken = `~!!~${crypto.randomUUID()}`;
      this.#pages.set(nextPageToken, rest.slice(size));
    }
    return { kind: 'drive#fileList', incompleteSearch: false, nextPageToken, files: rest.slice(0, size) };
  }
}

function found(query: URLSearchParams, files: DriveFile[]): DriveFile[] {
  const tests = terms(query.get('q')?.trim() ?? '').map((term) => {
    for (const [form, test] of TERMS) {
      const values = form.exec(term)?.slice(1).map(unescaped);
      if (values) return (file: DriveFile) => test(file, ...values);
    }
    throw new Refusal(400, 'invalid', 'Invalid Value', 'q');
  });
  return sorted(
    files.filter((file) => tests.every((test) => test(file))),
    query.get('orderBy'),
  );
}

/** The terms between the word "and", which may also stand inside quotes and braces. */
const terms = (q: string) => q.split(/ and (?=(?:[^']*'[^']*')*[^']*$)(?![^{]*\})/).filter(Boolean);

const unescaped = (text: string) => text.replace(/\\(.)/g, '$1');

function sorted(files: DriveFile[], orderBy: string | null): DriveFile[] {
  if (!orderBy) return files;
  const keys = orderBy.split(',').map((part) => {
    const [name, direction] = part.trim().split(' ');
    const key = SORT_KEYS.find((known) => known === name);
    if (!key) throw new Refusal(400, 'invalid', 'Invalid Value', 'orderBy');
    return { key, sign: direction === 'desc' ? -1 : 1 };
  });
  return files.toSorted((a, b) => {
    const first = keys.find(({ key }) => a[key] !== b[key]);
    return first ? (a[first.key] < b[first.key] ? -first.sign : first.sign) : 0;
  });
}
