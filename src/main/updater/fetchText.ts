/** Fetches a text from one of our servers. What it sends is foreign all the same: it may have no end. */
export async function fetchText(address: string, most: number, signal: AbortSignal): Promise<string> {
  const reply = await fetch(address, { signal, redirect: 'error', cache: 'no-store' });
  if (!reply.ok) throw new Error(`HTTP ${reply.status}`);
  const parts: Uint8Array[] = [];
  let size = 0;
  for await (const part of reply.body ?? []) {
    size += part.length;
    if (size > most) throw new Error('the answer is too long');
    parts.push(part);
  }
  return new TextDecoder().decode(Buffer.concat(parts));
}
