import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, isAbsolute, join } from 'node:path';
import { PDF_FONTS } from '../../../shared/book/pdfOptions/index.ts';
import { isRecord, textOf } from '../../../shared/book/values.ts';
import type { CustomFont, FontChoice, FontData, FontStyleKey } from '../../../shared/pdf/types.ts';
import { readWhole } from '../../disk.ts';
import { reach } from '../../inTime.ts';
import { pathInside } from '../../pathInside.ts';
import { isFontFile } from './fontFile.ts';

/** A face's file, and which face it is inside a font collection. */
export interface FontFace {
  src: string;
  family?: string;
}

/** All four faces, always: one that a font lacks is another of its faces. */
export type FontFamily = Record<FontStyleKey, FontFace>;

/** The packages that the fonts of our own come from, with the names that their files begin with. */
const BUNDLED: Record<string, string> = {
  EBGaramond: 'eb-garamond',
  CrimsonPro: 'crimson-pro',
  LibreBaskerville: 'libre-baskerville',
  Literata: 'literata',
};
const BUNDLED_FACES = { R: '400Regular', I: '400Regular_Italic', B: '700Bold', BI: '700Bold_Italic' };

/** Regular, italic, bold and bold italic as Windows and Office install them. */
const SYSTEM: Record<string, (string | undefined)[]> = {
  'sys:Georgia': ['georgia.ttf', 'georgiai.ttf', 'georgiab.ttf', 'georgiaz.ttf'],
  'sys:Palatino': ['pala.ttf', 'palai.ttf', 'palab.ttf', 'palabi.ttf'],
  'sys:BookAntiqua': ['BKANT.TTF', 'ANTQUAI.TTF', 'ANTQUAB.TTF', 'ANTQUABI.TTF'],
  'sys:Garamond': ['GARA.TTF', 'GARAIT.TTF', 'GARABD.TTF'],
  'sys:Cambria': ['cambria.ttc', 'cambriai.ttf', 'cambriab.ttf', 'cambriaz.ttf'],
  'sys:Times': ['times.ttf', 'timesi.ttf', 'timesbd.ttf', 'timesbi.ttf'],
};
/** The face that is meant where a file holds several. */
const IN_COLLECTION: Record<string, string> = { 'cambria.ttc': 'Cambria' };

/** Where Windows keeps its fonts, and those of this user. */
export const FONT_DIRS = [
  join(process.env.WINDIR || 'C:\\Windows', 'Fonts'),
  ...(process.env.LOCALAPPDATA ? [join(process.env.LOCALAPPDATA, 'Microsoft/Windows/Fonts')] : []),
];

const custom: { fonts: CustomFont[]; dir: string } = { fonts: [], dir: '' };

/** An own font's id names its folder among the bookshelf's fonts, and can name nothing else. */
export const CUSTOM_FONT_ID = /^custom:[a-z0-9-]+$/;

const isCustomFont = (font: unknown): font is CustomFont =>
  isRecord(font) && CUSTOM_FONT_ID.test(String(font.id)) && isRecord(font.files);

/** Puts the open bookshelf's own fonts in force, with the folder that holds their files. */
export function setCustomFonts(fonts: unknown, dir: string): void {
  custom.fonts = Array.isArray(fonts) ? fonts.filter(isCustomFont) : [];
  custom.dir = dir;
}

/** The bookshelf's own fonts as they are in force, to hand them to another thread. */
export const customFonts = (): { fonts: CustomFont[]; dir: string } => ({ ...custom });

/** A family from the faces that there are; none without a regular one. */
export const completeFamily = ({ R, I, B, BI }: Partial<FontFamily>): FontFamily | undefined =>
  R && { R, I: I ?? R, B: B ?? R, BI: BI ?? B ?? I ?? R };

const installed = (file: string | undefined): FontFace | undefined => {
  const src = file && FONT_DIRS.map((dir) => join(dir, file)).find(existsSync);
  return src ? { src, family: IN_COLLECTION[file] } : undefined;
};

/** On another computer: to look there would sign in to it, and the paths come from a file that others may have written. */
const isRemote = (path: string): boolean => /^[\\/]{2}/.test(path);

/** Where a face of an own font should be. */
function customFile({ files }: CustomFont, style: FontStyleKey): string | undefined {
  const file = files[style]?.file;
  if (!file || isRemote(file)) return undefined;
  return (isAbsolute(file) ? file : custom.dir && pathInside(custom.dir, file)) || undefined;
}

function customFace(font: CustomFont, style: FontStyleKey): FontFace | undefined {
  const src = customFile(font, style);
  return src && isFontFile(src) ? { src, family: font.files[style]?.postscript || undefined } : undefined;
}

/**
 * The files of a font; none when it cannot be used here. An unknown id gives the first font of our own: a record may hold
 * anything.
 */
export function resolveFontFamily(stored: unknown): FontFamily | undefined {
  const id = textOf(stored);
  if (id.startsWith('custom:')) {
    const font = custom.fonts.find((own) => own.id === id);
    const face = (style: FontStyleKey) => font && customFace(font, style);
    return completeFamily({ R: face('R'), I: face('I'), B: face('B'), BI: face('BI') });
  }
  if (id.startsWith('sys:')) {
    const [R, I, B, BI] = (SYSTEM[id] ?? []).map(installed);
    return completeFamily({ R, I, B, BI });
  }
  return bundledFamily(Object.hasOwn(BUNDLED, id) ? id : 'EBGaramond');
}

/** What a font is called; empty for one that was added to another bookshelf. */
export const fontName = (id: string): string =>
  [...PDF_FONTS, ...custom.fonts].find((font) => font.id === id)?.label ?? '';

/** One of our own fonts; none when the installation has lost it. */
function bundledFamily(name: string): FontFamily | undefined {
  const load = createRequire(import.meta.url);
  const face = (style: FontStyleKey) => {
    const cut = BUNDLED_FACES[style];
    return { src: load.resolve(`@expo-google-fonts/${BUNDLED[name]}/${cut}/${name}_${cut}.ttf`) };
  };
  try {
    return { R: face('R'), I: face('I'), B: face('B'), BI: face('BI') };
  } catch {
    return undefined;
  }
}

/** Fails when the drive that an own font lies on does not answer: its files are looked at without a thread of their own. */
async function reachOwnFont(id: string): Promise<void> {
  const font = custom.fonts.find((own) => own.id === id);
  if (!font) return;
  const files = (Object.keys(font.files) as FontStyleKey[]).flatMap((style) => customFile(font, style) ?? []);
  await Promise.all(files.map((file) => reach(dirname(file))));
}

const isUsable = (id: string): Promise<boolean> =>
  reachOwnFont(id).then(
    () => resolveFontFamily(id) !== undefined,
    () => false,
  );

/** Every font that a book can be set in, and whether it can be used here. */
export const fontAvailability = async (): Promise<FontChoice[]> => [
  ...PDF_FONTS.map(({ id, label, bundled }) => ({
    id,
    label,
    ...(bundled && { bundled }),
    available: resolveFontFamily(id) !== undefined,
  })),
  ...(await Promise.all(
    custom.fonts.map(async ({ id, label, files }) => ({
      id,
      label: `${label} (custom)`,
      custom: true as const,
      available: await isUsable(id),
      styles: Object.keys(files) as FontStyleKey[],
    })),
  )),
];

/** The window gets no larger font files, and no collections, which it could not show. */
const MAX_SHOWN_BYTES = 8 * 1024 * 1024;

/** The faces that the window shows a font with; none for a font that cannot be used. */
export async function fontData(id: string): Promise<FontData | null> {
  await reachOwnFont(id);
  const family = resolveFontFamily(id);
  if (!family) return null;
  const faces = await Promise.all(
    (['R', 'I', 'B'] as const).map(async (style): Promise<[string, string][]> => {
      const { src } = family[style];
      const size = await stat(src).then(
        (file) => file.size,
        () => MAX_SHOWN_BYTES,
      );
      const isShown = size < MAX_SHOWN_BYTES && !src.toLowerCase().endsWith('.ttc');
      return isShown ? [[style, await readWhole(src, 'base64')]] : [];
    }),
  );
  return Object.fromEntries(faces.flat());
}
