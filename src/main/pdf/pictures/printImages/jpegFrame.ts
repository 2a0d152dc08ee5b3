export interface JpegFrame {
  readonly width: number;
  readonly height: number;
  readonly components: number;
}

/** Where a JPEG's picture begins, after all that is told about it; -1 when it does not get there. */
function frameStart(view: DataView): number {
  for (let at = 2; at + 10 <= view.byteLength && view.getUint8(at) === 0xff; at += 2 + view.getUint16(at + 2)) {
    const marker = view.getUint8(at + 1);
    if (marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc) return at;
  }
  return -1;
}

const viewOf = (bytes: Uint8Array): DataView => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/** The size and the number of colours that a JPEG says it has; nothing when it does not get to say it. */
export function jpegFrame(bytes: Uint8Array): JpegFrame | undefined {
  const view = viewOf(bytes);
  const at = frameStart(view);
  if (at < 0) return undefined;
  return { height: view.getUint16(at + 5), width: view.getUint16(at + 7), components: view.getUint8(at + 9) };
}

const JPEG_END = Buffer.of(0xff, 0xd9);

/** Whether a JPEG's picture goes on to its end. The small one that cameras put before it has an end of its own. */
export const isWholeJpeg = (bytes: Buffer): boolean => bytes.includes(JPEG_END, Math.max(0, frameStart(viewOf(bytes))));
