import { basename, extname } from 'node:path';
import { type Font, openSync } from 'fontkit';
import { stringOf } from '../../../shared/book/values.ts';
import type { FontStyleKey } from '../../../shared/pdf/types.ts';

/** One face found in a font file. */
export interface FaceInfo {
  family: string;
  sub: string;
  /** Its name inside a collection. */
  postscript?: string;
  key: FontStyleKey;
  /** A Light, a Black or the like: it makes a family of its own. */
  extra: boolean;
  file: string;
}

export type FaceFiles = { [style in FontStyleKey]?: { file: string; postscript?: string | undefined } };

export interface FontFaces {
  family: string;
  files: FaceFiles;
}

const STANDARD_SUB = new Set([
  ...['regular', 'normal', 'book', 'roman', 'plain', 'italic', 'oblique', 'bold', 'bold italic', 'bold oblique'],
  'italic bold',
]);

/** The style of a face by the name of its cut and what its tables say. */
function styleOf(sub: string, isItalic: boolean, weight = 400): Pick<FaceInfo, 'key' | 'extra'> {
  const name = sub.toLowerCase().trim();
  const italic = isItalic || /italic|oblique/.test(name);
  const bold = name.includes('bold') ? !/semi|demi/.test(name) || weight >= 600 : weight >= 700;
  const key = bold ? (italic ? 'BI' : 'B') : italic ? 'I' : 'R';
  return { key, extra: name !== '' && !STANDARD_SUB.has(name) };
}

/** The faces in a file; none when it cannot be read as a font. */
export function describeFontFile(file: string): FaceInfo[] {
  try {
    const opened = openSync(file) as Font | { fonts: Font[] };
    if (!('fonts' in opened)) return [describe(opened, file)];
    return opened.fonts.map((font) => ({ ...describe(font, file), postscript: font.postscriptName ?? '' }));
  } catch {
    return [];
  }
}

function describe(font: Font, file: string): FaceInfo {
  // A font may have its names in some other language only, and then the reader finds none.
  const named = (key: string): string => stringOf(font.getName(key, 'en'));
  const sub = named('preferredSubfamily') || font.subfamilyName || '';
  const tables = font['OS/2'] as { fsSelection?: { italic?: boolean }; usWeightClass?: number } | undefined;
  const isItalic = tables?.fsSelection?.italic === true || font.italicAngle !== 0;
  return {
    family: named('preferredFamily') || font.familyName || basename(file, extname(file)),
    sub,
    ...styleOf(sub, isItalic, tables?.usWeightClass || undefined),
    file,
  };
}

/** Faces by their families, in the order found; the first of a style is taken. */
export function groupFaces(faces: readonly FaceInfo[]): FontFaces[] {
  const families = new Map<string, FaceFiles>();
  for (const { family, sub, extra, key, file, postscript } of faces) {
    const cut = extra ? sub.replaceAll(/\b(?:italic|oblique)\b/gi, '').trim() : '';
    const name = [family, cut].filter(Boolean).join(' ');
    const files = families.get(name) ?? {};
    files[key] ??= { file, postscript };
    families.set(name, files);
  }
  return Array.from(families, ([family, files]) => ({ family, files }));
}
