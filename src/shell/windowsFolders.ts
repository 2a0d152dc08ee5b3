import koffi from 'koffi';

// Loaded on Windows only.
const getKnownFolder = koffi
  .load('shell32.dll')
  .func('int32 SHGetKnownFolderPath(void *folder, uint32 flags, void *user, _Out_ str16 *path)');

/** {FDD39AD0-238F-46AF-ADB4-6C85480369C7} as the system lays it out in memory. */
const DOCUMENTS = Buffer.from('d09ad3fd8f23af46adb46c85480369c7', 'hex');

/** Also for a folder on a drive that is away: another one in its place would look like a bookshelf without books. */
const WHEREVER = 0x4000;

/** The documents folder, also when the user or a sync program has moved it; empty when the system does not say. */
export function documents(): string {
  const path: [string | null] = [null];
  return getKnownFolder(DOCUMENTS, WHEREVER, null, path) === 0 ? (path[0] ?? '') : '';
}
