/** How to read the bytes of a text file that are not Unicode. */
export interface DecodeOptions {
  /** The code page of those bytes; Windows-1252 when left out. */
  fallback?: string;
  /** Set for a book in Japanese, Korean or Chinese. */
  eastAsian?: boolean;
}

const FALLBACKS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    'windows-1250': ['hr', 'cs', 'hu', 'pl', 'ro', 'sk', 'sl', 'sr'],
    'windows-1251': ['ru', 'uk'],
    'windows-1253': ['el'],
    'windows-1254': ['tr'],
    'windows-1258': ['vi'],
  }).flatMap(([page, languages]) => languages.map((language) => [language, page] as const)),
);
const EAST_ASIAN = new Set(['ja', 'ko', 'zh']);

/** The decoding options for texts in a language ("pl", "sr-Latn"). */
export function legacyEncodingFor(lang: string | undefined): Required<DecodeOptions> {
  const language = (lang ?? '').split('-', 1)[0]!.toLowerCase();
  return { fallback: FALLBACKS.get(language) ?? 'windows-1252', eastAsian: EAST_ASIAN.has(language) };
}

/** A single-byte encoding. Its lists have one place for each of the 256 byte values. */
export interface CodePage {
  readonly name: string;
  readonly chars: readonly string[];
  /** The code points of the characters beyond ASCII. */
  readonly repertoire: ReadonlySet<number>;
  readonly letter: readonly boolean[];
  readonly printable: readonly boolean[];
}

const codePages = new Map<string, CodePage>();

export function codePage(name: string): CodePage {
  const page = codePages.get(name) ?? buildCodePage(name);
  codePages.set(name, page);
  return page;
}

function buildCodePage(name: string): CodePage {
  const decoder = new TextDecoder(name);
  const chars = Array.from({ length: 256 }, (_, byte) => {
    if (byte < 0x80) return String.fromCharCode(byte);
    const char = decoder.decode(Uint8Array.of(byte));
    // An unassigned byte keeps its own value, as it does in most of the decoder's tables already.
    return char === '\uFFFD' ? String.fromCharCode(byte) : char;
  });
  return {
    name,
    chars,
    repertoire: new Set(chars.slice(0x80).map((char) => char.charCodeAt(0))),
    letter: chars.map((char) => /\p{L}/u.test(char)),
    printable: chars.map((char) => !/[\x80-\x9F]/.test(char)),
  };
}
