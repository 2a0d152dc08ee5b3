import { mkdir, rm, stat } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';
import { mergeFontIds } from '../../../shared/book/merge/index.ts';
import { isRecord, listOf, recordOf, textOf } from '../../../shared/book/values.ts';
import type { CustomFont, FontStyleKey } from '../../../shared/pdf/types.ts';
import { pathInside } from '../../pathInside.ts';
import { CUSTOM_FONT_ID } from '../../pdf/fonts/fonts.ts';
import { settingsPath } from '../../settings/paths.ts';
import { writeFileAtomic } from '../../textFile/index.ts';
import { cloudName } from '../crypto/index.ts';
import type { DriveFile } from '../drive.ts';
import type { Engine } from '../engine.ts';
import { goesOnFrom, nextWrites } from '../folders/lineage.ts';
import { getBlob, sendFiles } from '../library/blobs.ts';
import { readRecord, writeRecord, writesOf } from '../library/records.ts';
import { SyncError } from '../syncError.ts';

const FONTS = 'fonts';
const STYLES: readonly FontStyleKey[] = ['R', 'I', 'B', 'BI'];

interface CloudFace {
  file: string;
  postscript: string;
  /** The content's hash. */
  h: string;
}

/** A family of fonts in the cloud. */
interface CloudFont {
  id: string;
  label: string;
  files: { [style in FontStyleKey]?: CloudFace };
}

/** The families of a record, as far as this program would have written them: an id names a folder here. */
function familiesIn(payload: Record<string, unknown>): CloudFont[] {
  return listOf(payload.fonts)
    .filter(isRecord)
    .filter(({ id, files }) => CUSTOM_FONT_ID.test(textOf(id)) && isRecord(recordOf(files).R))
    .map(({ id, label, files }) => {
      const faces = STYLES.flatMap((style) => {
        const { file, postscript, h } = recordOf(recordOf(files)[style]);
        return typeof file === 'string' && typeof h === 'string'
          ? [[style, { file, postscript: textOf(postscript), h }]]
          : [];
      });
      return { id: textOf(id), label: textOf(label) || textOf(id), files: Object.fromEntries(faces) };
    });
}

/** The contents that a fonts record refers to, whatever families this program makes of it. */
export const familyHashes = (payload: Record<string, unknown>): string[] =>
  listOf(payload.fonts)
    .flatMap((font) => Object.values(recordOf(recordOf(font).files)))
    .map((face) => textOf(recordOf(face).h));

/** Where a family's files lie. */
const folderOf = (fontsDir: string, id: string) => join(fontsDir, id.slice('custom:'.length));

/** When the bookshelf's settings, which list its fonts, were saved last. */
const savedAt = ({ deps }: Engine): Promise<number> =>
  stat(settingsPath(deps.library.root())).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  );

/** Settings that are older than at the last sync, or gone, lack fonts that nobody has removed. */
export async function noteRestoredFonts(engine: Engine): Promise<void> {
  const { fonts } = engine.state;
  if ((await savedAt(engine)) >= (fonts.savedAt ?? 0)) return;
  engine.state.fonts = { ...fonts, base: [], savedAt: undefined };
  await engine.save();
}

/** Brings the writer's own fonts together on all computers: a book looks the same wherever it is printed. */
export async function syncFonts(engine: Engine, files: Map<string, DriveFile>): Promise<void> {
  const { deps, state } = engine;
  const { fontsDir } = deps;
  if (!fontsDir) return;
  const listed = files.get(cloudName(engine.keys!, 'f', FONTS));
  const record = listed && (await readRecord(engine, listed));
  if (record === null) engine.listing!.damaged.add(listed!.name);
  const there = new Map((record ? familiesIn(record.payload) : []).map((font) => [font.id, font]));
  const settings = deps.getSettings();
  const { customFonts } = settings;
  const before = settings.customFonts.filter(({ id }) => CUSTOM_FONT_ID.test(id));
  // Without a record, or with one that has not seen what this computer sent, nobody has removed anything.
  const base = record && goesOnFrom(state.fonts, record) ? state.fonts.base : [];
  const ids = before.map(({ id }) => id);
  const kept = new Set(mergeFontIds(base, ids, [...there.keys()]));

  const arriving = [...there.values()].filter(({ id }) => kept.has(id) && !ids.includes(id));
  const leaving = before.filter(({ id }) => !kept.has(id));
  for (const font of arriving)
    settings.customFonts = [...settings.customFonts, await bringFont(engine, fontsDir, font)];
  if (leaving.length) {
    const gone = new Set(leaving.map(({ id }) => id));
    settings.customFonts = settings.customFonts.filter(({ id }) => !gone.has(id));
  }
  if (arriving.length || leaving.length) {
    if (!(await deps.saveSettings())) {
      // After the next start, a font that came and is not in the settings would count as removed here, and go everywhere.
      settings.customFonts = customFonts;
      throw new SyncError('NOT_SAVED', 'The list of fonts could not be saved.');
    }
    deps.applyFonts();
  }
  for (const { id } of leaving) await rm(folderOf(fontsDir, id), { recursive: true, force: true }).catch(() => {});

  const families: CloudFont[] = [];
  for (const font of settings.customFonts.filter(({ id }) => kept.has(id))) {
    const family = there.get(font.id) ?? (await sendFont(engine, fontsDir, font));
    if (family) families.push(family);
  }
  const sent = families.map(({ id }) => id);
  if (!record || sent.toSorted().join() !== [...there.keys()].sort().join()) {
    const writes = nextWrites(state.deviceId, state.fonts, record ?? undefined);
    const written = await writeRecord(engine, 'f', FONTS, { fonts: families, writes }, record ?? undefined);
    if (!written) return; // else a font added here would count as removed in the cloud
    state.fonts = { base: sent, recordId: written.id, writes, savedAt: await savedAt(engine) };
  } else {
    const writes = writesOf(record, state.fonts.writes);
    state.fonts = { base: sent, recordId: record.id, writes, savedAt: await savedAt(engine) };
  }
}

async function bringFont(engine: Engine, fontsDir: string, { id, label, files }: CloudFont): Promise<CustomFont> {
  const folder = folderOf(fontsDir, id);
  const faces: [string, CustomFont['files'][FontStyleKey]][] = [];
  for (const [style, { file, postscript, h }] of Object.entries(files)) {
    const path = pathInside(fontsDir, file);
    if (!path?.startsWith(folder + sep)) throw new SyncError('BAD_FILE', 'A file in your cloud library is damaged.');
    const bytes = await getBlob(engine, h, 'o');
    await mkdir(dirname(path), { recursive: true });
    await writeFileAtomic(path, bytes);
    faces.push([style, { file, postscript }]);
  }
  return { id, label, files: Object.fromEntries(faces) };
}

/** A family for the record, once its files are in the cloud. None without a regular face. */
async function sendFont(engine: Engine, fontsDir: string, font: CustomFont): Promise<CloudFont | null> {
  const here = Object.entries(font.files).flatMap(([style, { file, postscript }]) => {
    const path = pathInside(fontsDir, file);
    return path ? [{ style, file, postscript, path }] : [];
  });
  const toSend = here.map(({ path }) => ({ path, size: 2 ** 20, compress: false, mustBeJson: false }));
  const sent = await sendFiles(engine, toSend, 'o');
  const faces = here.flatMap(({ style, file, postscript }, at): [string, CloudFace][] => {
    const now = sent[at]!;
    if (typeof now === 'string') return [];
    return [[style, { file: file.replaceAll('\\', '/'), postscript: postscript || '', h: now.hash }]];
  });
  const files: CloudFont['files'] = Object.fromEntries(faces);
  return files.R ? { id: font.id, label: font.label, files } : null;
}
