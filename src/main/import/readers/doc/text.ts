import { DocError, type WordFile } from './wordFile.ts';

/** A stretch of the text, with the place of each of its characters in the document's stream. */
export interface Piece {
  text: string;
  start: number;
  /** Bytes of a character. */
  width: 1 | 2;
}

const PIECE_TABLE = 2;
const IS_8_BIT = 0x40000000;
const windows1252 = new TextDecoder('windows-1252');

/** The main text in its order. */
export function* piecesOf({ document, pieces, length }: WordFile): Generator<Piece> {
  if (!pieces.length) throw new DocError('The Word document has no text table.');
  const table = pieceTable(pieces);
  const count = Math.floor((table.length - 4) / 12);
  // No document has more characters than bytes, whatever it says.
  let room = document.length;
  for (let at = 0; at < count && room > 0; at++) {
    const from = table.readUInt32LE(at * 4);
    const to = Math.min(length, table.readUInt32LE(at * 4 + 4));
    if (from >= length) return;
    const place = table.readUInt32LE((count + 1) * 4 + at * 8 + 2);
    const width = place & IS_8_BIT ? 1 : 2;
    const start = width === 1 ? (place & ~IS_8_BIT) / 2 : place;
    const characters = Math.min(room, Math.max(0, to - from));
    const bytes = document.subarray(start, start + characters * width);
    const text = width === 1 ? windows1252.decode(bytes) : bytes.toString('utf16le');
    room -= text.length;
    yield { text, start, width };
  }
}

function pieceTable(clx: Buffer): Buffer {
  let at = 0;
  while (clx[at] === 1) at += 3 + clx.readUInt16LE(at + 1);
  if (clx[at] !== PIECE_TABLE) throw new DocError('The Word document’s text table could not be read.');
  return clx.subarray(at + 5, at + 5 + clx.readUInt32LE(at + 1));
}
