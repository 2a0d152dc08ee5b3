import { type CompoundFile, readCfb } from './compoundFile.ts';

/** A failure in words for the writer. */
export class DocError extends Error {
  override readonly name = 'DocError';
}

/** The parts of a Word 97–2003 document. */
export interface WordFile {
  /** The stream with its text, into which all positions point. */
  document: Buffer;
  /** How many characters its main text has; notes and page heads come behind. */
  length: number;
  styles: Buffer;
  characters: Buffer;
  paragraphs: Buffer;
  pieces: Buffer;
}

/** Opens a document, or says what the file is instead. */
export function openWordFile(bytes: Buffer): WordFile {
  if (bytes.toString('latin1', 0, 5) === '{\\rtf')
    throw new DocError(
      'This .doc file is really an RTF document. Open it in Word or LibreOffice and save it as .docx (or .odt), then import that.',
    );
  if (/^\s*(?:<!doctype|<html)/i.test(bytes.toString('latin1', 0, 200)))
    throw new DocError(
      'This .doc file is really a web page (HTML). Open it in Word and save it as .docx, then import that.',
    );
  const file = readCfb(bytes);
  if (!file) throw new DocError('This is not a Word 97–2003 document.');
  const document = file.stream('WordDocument');
  if (!document || document.length < 0x200)
    throw new DocError('This file has no Word document stream (it may be another kind of Office file).');
  if (document.readUInt16LE(0) !== 0xa5ec)
    throw new DocError(
      'This Word document is in an older format (Word 6/95) that cannot be imported. Save it as .docx in Word first.',
    );
  return { document, ...partsOf(document, file) };
}

function partsOf(document: Buffer, file: CompoundFile): Omit<WordFile, 'document'> {
  const flags = document.readUInt16LE(0x0a);
  if (flags & 0x0100)
    throw new DocError('This Word document is password-protected. Remove the password in Word, then import it.');
  const table = file.stream(flags & 0x0200 ? '1Table' : '0Table');
  if (!table) throw new DocError('The Word document is damaged (its table stream is missing).');

  // Blocks whose sizes stand before them, in values of two, four and eight bytes.
  const numbers = 34 + document.readUInt16LE(32) * 2;
  const places = numbers + 2 + document.readUInt16LE(numbers) * 4 + 2;
  const part = (index: number) => {
    const start = document.readUInt32LE(places + index * 8);
    return table.subarray(start, start + document.readUInt32LE(places + index * 8 + 4));
  };
  return {
    length: document.readInt32LE(numbers + 2 + 3 * 4),
    styles: part(1),
    characters: part(12),
    paragraphs: part(13),
    pieces: part(33),
  };
}
