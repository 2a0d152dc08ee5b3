export interface Pixels {
  width: number;
  height: number;
  /** Rows of red, green and blue bytes, or of one gray byte. */
  data: Uint8Array;
  channels?: 1 | 3;
}

/** The most room that a picture may take, in pixels. */
export interface PictureBox {
  width: number;
  height: number;
}

/** A picture that has been read, already turned the way its camera held it. */
export interface DecodedPicture {
  width: number;
  height: number;
  /** The picture as a JPEG, scaled down to `height` where that is given. */
  toJpeg(options: { quality: number; height?: number }): Promise<Uint8Array<ArrayBuffer>>;
  /** A copy for the screen that is no larger than `box`. One that can be seen through stays so. */
  fitInto(box: PictureBox): Promise<{ data: Uint8Array<ArrayBuffer>; ending: '.jpg' | '.png' }>;
}

export interface PictureCodec {
  /** Null when the bytes are no picture that can be read. */
  decode(bytes: Uint8Array): Promise<DecodedPicture | null>;
  encodeJpeg(pixels: Pixels, quality: number): Promise<Uint8Array | null>;
}

interface FileChoice {
  title: string;
  types: { name: string; extensions: string[] }[];
}

/** What the library needs of the desktop around it. All but the bookshelf's path has a default. */
export interface LibraryHost {
  /** The open bookshelf folder; asked at every use, so that the writer can switch to another one. */
  getRoot(): string;
  /** Pauses are counted: watching goes on when each has been resumed. */
  pauseWatcher(): Promise<void>;
  resumeWatcher(): Promise<void>;
  /**
   * Moves a file or folder to the system's recycle bin; fails when the system refuses. Where its drive has none, the
   * system `mayAsk` the writer whether to delete it for good; else that is a refusal. When they say no, it fails with the
   * code "ECANCELED".
   */
  moveToTrash(path: string, mayAsk?: boolean): Promise<void>;
  /** Asks the writer for a file; undefined when cancelled. */
  chooseFile(choice: FileChoice): Promise<string | undefined>;
  /** The per-user data folder, for what a book folder does not take. */
  userData(): string;
  pictures: PictureCodec;
}
