import { mergeFontIds, same } from '../../shared/book/merge/index.ts';
import { isRecord } from '../../shared/book/values.ts';
import type { CustomFont } from '../../shared/pdf/types.ts';
import type { Settings } from '../../shared/settings/types.ts';
import { keyHolders } from './keys.ts';

/**
 * A bookshelf's settings as its file has them now, with what was set here since `before`, down to the single key and font.
 * What another program or computer has changed there meanwhile stays.
 */
export function laidOver(inFile: Settings, before: Settings, here: Settings): Settings {
  const { cloud, customFonts, lockedKeys, ...others } = here;
  const own = new Map(keyHolders(here).map(({ name, holder }) => [name, holder.apiKey]));
  const merged = structuredClone({
    ...changed(others, before, inFile),
    // An account's values belong together.
    cloud: same(cloud, before.cloud) ? inFile.cloud : cloud,
    customFonts: fontsOf(inFile.customFonts, before.customFonts, customFonts),
    lockedKeys: inFile.lockedKeys,
    libraryPath: here.libraryPath,
  });
  // A key that only another account can open lies beside the one that works here, and not in its place.
  for (const { name, holder } of keyHolders(merged))
    if (merged.lockedKeys[name]?.length) holder.apiKey ||= own.get(name)!;
  return merged;
}

function changed<Value>(here: Value, before: unknown, inFile: unknown): Value {
  if (same(here, before)) return inFile as Value;
  if (!isRecord(here) || !isRecord(before) || !isRecord(inFile)) return here;
  return Object.fromEntries(
    Object.entries(here).map(([name, value]) => [name, changed(value, before[name], inFile[name])]),
  ) as Value;
}

function fontsOf(inFile: CustomFont[], before: CustomFont[], here: CustomFont[]): CustomFont[] {
  const [there, was, own] = [inFile, before, here].map((fonts) => new Map(fonts.map((font) => [font.id, font])));
  const ids = mergeFontIds([...was!.keys()], [...own!.keys()], [...there!.keys()]);
  return ids.map((id) => (own!.has(id) ? changed(own!.get(id)!, was!.get(id), there!.get(id)) : there!.get(id)!));
}
