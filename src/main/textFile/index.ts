/** Reading text files whatever program wrote them, and writing files in one piece. */
export { type DecodeOptions, legacyEncodingFor } from './codePages.ts';
export { type DecodedText, decodeText, isPlainUtf8, readTextFile } from './decode.ts';
export { ORIGINAL_RE, originalName, STAMP } from './originals.ts';
export { cutOffWritesIn, removeCutOffWrites } from './temporaries.ts';
export { shortFileName, targetOfTemporary, temporaryFor, writeFileAtomic, writeSuccessor } from './write.ts';
