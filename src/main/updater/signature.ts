import { signerOf } from '../../shell/index.ts';

/** Fails unless Windows trusts the file's signature, and it is the publisher's. What cannot be checked is refused. */
export async function requireSignature(file: string, publisher: string): Promise<void> {
  const signer = await signerOf(file).catch(() => undefined);
  if (signer === undefined) throw new Error('it carries no valid signature');
  if (signer !== publisher) throw new Error(`it is signed by “${signer}” and not by ${publisher}`);
}
