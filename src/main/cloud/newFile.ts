/** The largest content that goes in one request. */
export const SIMPLE_LIMIT = 5 * 2 ** 20;
export const BYTES = 'application/octet-stream';
export const JSON_TEXT = 'application/json; charset=UTF-8';

/** What Drive is told of a new file: it lies in the folder that only this program sees. */
export const metadataOf = (name: string, appProperties: Record<string, string>) => ({
  name,
  parents: ['appDataFolder'],
  appProperties,
});

/** The request that makes a file: its metadata and its content, in parts that are still to be joined. */
export function newFile(
  name: string,
  content: readonly Uint8Array[],
  appProperties: Record<string, string>,
): { type: string; parts: Uint8Array[] } {
  const boundary = `marrowleaf${Date.now().toString(36)}${Math.random().toString(36).slice(2)}`;
  const head = (type: string) => `--${boundary}\r\nContent-Type: ${type}\r\n\r\n`;
  const metadata = JSON.stringify(metadataOf(name, appProperties));
  const parts = [
    Buffer.from(`${head(JSON_TEXT)}${metadata}\r\n${head(BYTES)}`),
    ...content,
    Buffer.from(`\r\n--${boundary}--`),
  ];
  return { type: `multipart/related; boundary=${boundary}`, parts };
}
