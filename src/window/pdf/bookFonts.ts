import type { FontData, FontStyleKey } from '../../shared/pdf/types.ts';

/** What text shows in until its font has loaded. */
export const FALLBACK = 'Georgia, serif';

const FACES: [FontStyleKey & keyof FontData, FontFaceDescriptors][] = [
  ['R', { style: 'normal', weight: '400' }],
  ['I', { style: 'italic', weight: '400' }],
  ['B', { style: 'normal', weight: '700' }],
];

/** Every font that was asked for, as the family that the page knows it by. */
const families = new Map<string, Promise<string | undefined>>();

/** Loads a font of the print PDF into the page, once; nothing when it cannot be shown here. */
export function bookFontFamily(
  id: string,
  read: (id: string) => Promise<FontData | null>,
): Promise<string | undefined> {
  let family = families.get(id);
  if (!family) {
    family = load(id, read).catch(() => undefined);
    families.set(id, family);
  }
  return family;
}

const bytesOf = (base64: string) => Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));

async function load(id: string, read: (id: string) => Promise<FontData | null>): Promise<string | undefined> {
  const data = await read(id);
  if (!data?.R) return undefined;
  const family = `ml-${id.replace(/[^a-z0-9]/gi, '_')}`;
  for (const [style, descriptors] of FACES) {
    const file = data[style];
    if (!file) continue;
    const face = new FontFace(family, bytesOf(file), descriptors);
    document.fonts.add(await face.load());
  }
  return family;
}
