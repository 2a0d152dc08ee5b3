/**
 * What leaves this computer, and who can read it: the library's key file, sealed files and their names. Published
 * standards throughout, so that the writer's books can be opened without this program.
 */
export { sha256 } from './hash.ts';
export {
  createKeyFile,
  type KeyFile,
  openWithPassword,
  openWithRecoveryKey,
  parseKeyFile,
  rewrapPassword,
  rewrapRecovery,
} from './keyFile.ts';
export { cloudName, type FileKeys, fileKeys, seal, sealInParts, unseal } from './sealedFile.ts';
