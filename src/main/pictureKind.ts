export type PictureKind = 'png' | 'jpg' | 'webp';

/** What a picture is by its first bytes; nothing for anything but the three kinds. */
export function pictureKind(bytes: Uint8Array): PictureKind | undefined {
  if (bytes.length < 12) return undefined;
  const start = Buffer.from(bytes.subarray(0, 12)).toString('latin1');
  if (start.startsWith('\x89PNG')) return 'png';
  if (start.startsWith('\xff\xd8')) return 'jpg';
  return start.startsWith('RIFF') && start.endsWith('WEBP') ? 'webp' : undefined;
}
