export type TextPart = string | { text: string; href: string };

const ADDRESSES = /https:\/\/[^\s·,;)]{2,}|[\w.+-]+@[\w-]+(?:\.[\w-]+)+/gu;

/** A text in parts: its web and mail addresses, and what stands between them. */
export function linkParts(text: string): TextPart[] {
  const parts: TextPart[] = [];
  let end = 0;
  for (const { 0: found, index } of text.matchAll(ADDRESSES)) {
    const isWeb = found.startsWith('https://');
    const address = isWeb ? found.replace(/\.+$/, '') : found;
    if (index > end) parts.push(text.slice(end, index));
    parts.push({ text: address, href: isWeb ? address : `mailto:${address}` });
    end = index + address.length;
  }
  if (end < text.length) parts.push(text.slice(end));
  return parts;
}
