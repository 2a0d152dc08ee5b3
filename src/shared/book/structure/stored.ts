import { type Digest, derivedId, isId } from '../ids.ts';
import type { BodyEntry, ChapterEntry, PartEntry, Structure } from '../types.ts';
import { asRead, copyRecord, objectsOf, setText, stringOf, textOf } from '../values.ts';

/**
 * The ids of a stored chapter tree, each with the entry that bears it. Where another program copied an entry with its
 * id, that is the first one: an edit of the copy would reach the original.
 */
function idBearers({ front, body, back }: Record<string, unknown>): Map<string, object> {
  const bearers = new Map<string, object>();
  const inBody = objectsOf(body).flatMap((entry) =>
    entry.type === 'part' ? [entry, ...objectsOf(entry.chapters)] : [entry],
  );
  for (const entry of [...objectsOf(front), ...inBody, ...objectsOf(back)])
    if (isId(entry.id) && !bearers.has(entry.id)) bearers.set(entry.id, entry);
  return bearers;
}

/**
 * Reads the chapter tree. An entry without an id of its own gets one made of what it holds, so that every reading of an
 * unchanged file gives the same ids; `madeUp` hears of each.
 */
export function storedStructure(raw: Record<string, unknown>, sha1: Digest, madeUp: () => void): Structure {
  const bearers = idBearers(raw);
  const idOf = (entry: Record<string, unknown>, derivedFrom: (count: number) => string): string => {
    if (isId(entry.id) && bearers.get(entry.id) === entry) return entry.id;
    madeUp();
    for (let count = 1; ; count++) {
      const id = derivedId(derivedFrom(count), sha1);
      if (bearers.has(id)) continue;
      bearers.set(id, entry);
      return id;
    }
  };
  let unnamedParts = 0;

  const chapter = (entry: Record<string, unknown>): ChapterEntry => {
    const { type, id, title, file, unnumbered, ...others } = copyRecord(entry);
    return {
      type: 'chapter',
      id: idOf(entry, (count) => `${setText(file)}#${count}`),
      title: asRead(title),
      file: stringOf(file),
      ...(unnumbered === true && { unnumbered }),
      ...others,
    };
  };
  const part = (entry: Record<string, unknown>): PartEntry => {
    const { type, id, title, numbering, chapters, ...others } = copyRecord(entry);
    return {
      type: 'part',
      id: idOf(entry, () => `part#${++unnamedParts}#${textOf(title)}`),
      title: asRead(title),
      numbering: numbering === 'independent' ? numbering : 'global',
      ...others,
      chapters: objectsOf(chapters).map(chapter),
    };
  };

  // The body comes last: equal entries without ids are counted in this order.
  const front = objectsOf(raw.front).map(chapter);
  const back = objectsOf(raw.back).map(chapter);
  const body = objectsOf(raw.body).map((entry): BodyEntry => (entry.type === 'part' ? part(entry) : chapter(entry)));
  return { front, body, back };
}
