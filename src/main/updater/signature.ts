import { signerOf, versionOf } from '../../shell/index.ts';

/**
 * Fails unless Windows trusts the file's signature, and it is the publisher's. An old installer is signed just as well, and
 * would bring back faults that were mended: so the file must also be the version that was offered. What cannot be checked is
 * refused.
 */
export async function requireSignature(file: string, publisher: string, offered: string): Promise<void> {
  const signer = await signerOf(file).catch(() => undefined);
  if (signer === undefined) throw new Error('it carries no valid signature');
  if (signer !== publisher) throw new Error(`it is signed by “${signer}” and not by ${publisher}`);
  const version = await versionOf(file).catch(() => 'unknown');
  if (version !== offered) throw new Error(`it is version ${version} and not ${offered}`);
}
