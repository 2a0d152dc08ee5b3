import { join } from 'node:path';
import { APP_NAME } from '../../shared/brand.ts';
import type { Canceled } from '../../shared/export/types.ts';
import type { ApiKeyMap, KeysExport } from '../../shared/settings/types.ts';
import type { FileType } from '../../shell/index.ts';
import type { Program } from '../app/program.ts';
import type { Handlers } from '../app/requests.ts';
import { readWhole } from '../disk.ts';
import { LibraryError } from '../libraryError.ts';
import { FOR_THIS_ACCOUNT } from '../settings/computer.ts';
import { collectKeys, decryptBackup, encryptBackup } from '../settings/keyBackup.ts';
import { documentsDir } from '../settings/paths.ts';
import { writeFileAtomic } from '../textFile/index.ts';

const LEAST_PASSPHRASE = 8;
const BACKUP: FileType = { name: 'Encrypted key backup', extensions: ['tmkeys'] };

interface KeyFile {
  title: string;
  name: string;
  type: FileType;
  text(keys: ApiKeyMap): string | Promise<string>;
}

/** Asks for a file and writes the keys in use into it. */
async function saveKeys({ desktop, settings }: Program, file: KeyFile): Promise<KeysExport | Canceled> {
  const at = join(documentsDir(), file.name);
  const [path] = await desktop.showDialog({ kind: 'save', title: file.title, at, types: [file.type] });
  if (!path) return { canceled: true };
  const keys = collectKeys(settings);
  await writeFileAtomic(path, await file.text(keys), { mode: FOR_THIS_ACCOUNT });
  return { file: path, count: Object.keys(keys).length };
}

const plainText = (keys: ApiKeyMap) =>
  JSON.stringify(
    {
      warning: 'These API keys are NOT encrypted. Store this file securely or delete it after use.',
      app: APP_NAME,
      exported: new Date().toISOString(),
      keys,
    },
    null,
    2,
  );

/** API keys to a file and back; what is read takes effect when the writer saves the settings. */
export const keyHandlers = (
  program: Program,
): Handlers<'keys:exportPlain' | 'keys:exportBackup' | 'keys:importBackup'> => ({
  'keys:exportPlain': () =>
    saveKeys(program, {
      title: 'Save API keys (unencrypted)',
      name: 'api-keys-UNENCRYPTED.json',
      type: { name: 'JSON', extensions: ['json'] },
      text: plainText,
    }),
  'keys:exportBackup'(passphrase) {
    if (!passphrase || passphrase.length < LEAST_PASSPHRASE)
      throw new LibraryError('BAD_PASS', `Use a passphrase of at least ${LEAST_PASSPHRASE} characters.`);
    return saveKeys(program, {
      title: 'Save encrypted key backup',
      name: 'api-keys.tmkeys',
      type: BACKUP,
      text: (keys) => encryptBackup(keys, passphrase),
    });
  },
  async 'keys:importBackup'(passphrase) {
    const types = [BACKUP, { name: 'All files', extensions: ['*'] }];
    const [path] = await program.desktop.showDialog({ kind: 'open', title: 'Open key backup', types });
    if (!path) return { canceled: true };
    return { keys: await decryptBackup(await readWhole(path, 'utf8'), String(passphrase ?? '')) };
  },
});
