export interface FailureExtra {
  /** Any record that helps the caller go on, such as the text now on disk. */
  details?: unknown;
  /** An HTTP status of an outside service, or a record that says what stands in the way. */
  status?: unknown;
}

/** The one error of main-process operations: an upper-case word for programs and a whole sentence for the writer. */
export class LibraryError extends Error {
  readonly code: string;
  declare readonly details?: unknown;
  declare readonly status?: unknown;

  constructor(code: string, message: string, extra: FailureExtra & Record<string, unknown> = {}) {
    super(message);
    this.name = 'LibraryError';
    this.code = code;
    Object.assign(this, extra);
  }
}

/** The code of any failure, or the empty text: a `LibraryError`'s word or the file system's ("ENOENT"). */
export const codeOf = (error: unknown): string => {
  const code = (error as { code?: unknown } | null | undefined)?.code;
  return typeof code === 'string' ? code : '';
};

/** What a failure says, whatever was thrown. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
