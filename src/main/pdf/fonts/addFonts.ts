import { copyFile, mkdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { Canceled } from '../../../shared/export/types.ts';
import type { AddedFonts, CustomFont, FontStyleKey, InstalledFont } from '../../../shared/pdf/types.ts';
import type { Program } from '../../app/program.ts';
import { saveShelfSettings, shelfSaveProblem } from '../../app/requests.ts';
import { namesIn } from '../../disk.ts';
import { reach } from '../../inTime.ts';
import { codeOf, LibraryError } from '../../libraryError.ts';
import { fontsDir } from '../../settings/paths.ts';
import { applyFonts } from '../../shelf/lifecycle.ts';
import { type FaceFiles, type FontFaces, groupFaces } from './describe.ts';
import { askFonts, type FaceFile } from './fontJobs.ts';
import { CUSTOM_FONT_ID, FONT_DIRS } from './fonts.ts';

/** The writer's own fonts: found on the computer or picked as files, and copied into the bookshelf's settings folder. */

let scan: Promise<FontFaces[]> | undefined;

/** The fonts of the computer, as they were when they were first asked for. */
function installedFamilies(): Promise<FontFaces[]> {
  scan ??= findInstalled().catch((error) => {
    scan = undefined;
    throw error;
  });
  return scan;
}

async function findInstalled(): Promise<FontFaces[]> {
  const names = await Promise.all(FONT_DIRS.map((folder) => namesIn(folder).catch(() => [])));
  const files = names.flatMap((found, at) =>
    found.filter((name) => /\.(?:ttf|otf|ttc)$/i.test(name)).map((name) => join(FONT_DIRS[at]!, name)),
  );
  return groupFaces((await facesIn(files)).flat())
    .filter(({ files }) => files.R)
    .sort((a, b) => a.family.localeCompare(b.family));
}

const facesIn = (files: readonly string[]) =>
  askFonts(
    'faces',
    files.map((file) => ({ file })),
    [],
  );

export const installedFonts = async (): Promise<InstalledFont[]> =>
  (await installedFamilies()).map(({ family, files }) => ({ family, styles: Object.keys(files) as FontStyleKey[] }));

export async function addInstalledFont(program: Program, family: string): Promise<CustomFont> {
  const found = (await installedFamilies()).find((one) => one.family === family);
  if (!found) throw new LibraryError('NO_FONT', 'That font is no longer installed.');
  const font = await addFontFamily(program, family, found.files);
  if (!font)
    throw new LibraryError(
      'BAD_FONT',
      `"${family}" cannot be embedded in a PDF (its regular style failed a test). Try another font.`,
    );
  return font;
}

export async function addFontFiles(program: Program): Promise<AddedFonts | Canceled> {
  const picked = await program.desktop.showDialog({
    kind: 'open',
    title: 'Add font files',
    many: true,
    types: [{ name: 'Fonts', extensions: ['ttf', 'otf', 'ttc'] }],
  });
  if (!picked.length) return { canceled: true };
  await Promise.all(picked.map((file) => reach(dirname(file)))); // the thread that opens them would wait for ever

  const described = await facesIn(picked);
  const skipped = picked.flatMap((file, at) =>
    described[at]!.length ? [] : `${basename(file)} (not a readable font)`,
  );
  const added: string[] = [];
  for (const { family, files } of groupFaces(described.flat())) {
    const R = files.R ?? files.B ?? files.I ?? files.BI;
    const font = await addFontFamily(program, family, { ...files, R });
    if (font) added.push(family);
    else skipped.push(`${family} (cannot be embedded in a PDF)`);
  }
  return { added, skipped };
}

/** None when its regular face cannot be embedded. */
async function addFontFamily(program: Program, label: string, faces: FaceFiles): Promise<CustomFont | undefined> {
  const given = Object.entries(faces).filter(([, face]) => face) as [FontStyleKey, FaceFile][];
  const fits = await askFonts(
    'canEmbed',
    given.map(([, face]) => face),
    false,
  );
  const styles = given.flatMap(([style], at) => (fits[at] ? style : []));
  if (!styles.includes('R')) return undefined;
  const { settings } = program;
  const dir = fontsDir(settings.libraryPath);
  const name = await makeFolder(dir, label);
  const files: CustomFont['files'] = {};
  try {
    for (const style of styles) {
      const { file, postscript = '' } = faces[style]!;
      const copy = join(name, `${style}-${basename(file)}`);
      await copyFile(file, join(dir, copy));
      files[style] = { file: copy, postscript };
    }
  } catch (error) {
    await rm(join(dir, name), { recursive: true, force: true }).catch(() => {});
    throw error;
  }
  const font: CustomFont = { id: `custom:${name}`, label, files };
  settings.customFonts = [...settings.customFonts, font];
  applyFonts(program);
  await saveShelfSettings(program, 'The font');
  return font;
}

/** A folder for one family, whose name is free. */
async function makeFolder(dir: string, label: string): Promise<string> {
  const slug =
    label
      .toLowerCase()
      .replaceAll(/[^a-z0-9]+/g, '-')
      .replaceAll(/^-|-$/g, '') || 'font';
  await mkdir(dir, { recursive: true });
  for (let time = Date.now(); ; time++) {
    const name = `${slug}-${time.toString(36)}`;
    try {
      await mkdir(join(dir, name));
      return name;
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error;
    }
  }
}

/** Takes a font out of the list, and then its files away. Books that use it fall back to the first font of our own. */
export async function removeFont(program: Program, id: string): Promise<boolean> {
  const { settings } = program;
  const before = settings.customFonts;
  settings.customFonts = before.filter((font) => font.id !== id);
  const problem = await shelfSaveProblem(program);
  if (problem) {
    settings.customFonts = before;
    throw new LibraryError(
      'NOT_SAVED',
      `The font was not removed, because the bookshelf’s settings could not be saved (${problem}).`,
    );
  }
  applyFonts(program);
  // The list comes from a file that others write, too: only a name of our own making is one of our folders.
  if (before.some((font) => font.id === id) && CUSTOM_FONT_ID.test(id)) {
    const folder = join(fontsDir(settings.libraryPath), id.slice('custom:'.length));
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
  return true;
}
