import { isUtf8 } from 'node:buffer';
import { join } from 'node:path';
import { takingTurns } from '../../../shared/inTurn.ts';
import type { OverwrittenData } from '../../../shared/library/types.ts';
import { readIfThere } from '../../disk.ts';
import type { Library } from '../index.ts';
import { DATA_FILES } from '../paths.ts';
import { type DataCopy, dataPlace, markOverwritten, noteData, savedCopies, textIn } from './dataCopies.ts';
import { lossIn, recordIn } from './lostEntries.ts';

/** Two looks at once would tell of the same loss. */
const inTurn = takingTurns();

/**
 * What other programs wrote over of the writer's record, comments, sources and so on. Each loss is told once. With `opens`
 * the book is being opened: what the writer finds there is theirs from then on, whoever wrote it.
 */
export const overwrittenData = (library: Library, id: string, opens = false): Promise<OverwrittenData[]> =>
  inTurn(() => look(library, id, opens));

async function look(library: Library, id: string, opens: boolean): Promise<OverwrittenData[]> {
  const { dir } = await library.locate(id);
  const found: OverwrittenData[] = [];
  for (const file of DATA_FILES) {
    let copies: (DataCopy & { what: string })[] = [];
    // A save of the writer's own in between, or one without its copy, would pass for another program's.
    await library.observe(async () => {
      await library.uncopied.keep(dataPlace(id, file));
      const bytes = await readIfThere(join(dir, file));
      const now = textIn(bytes);
      // It is damaged, or half written: what it says is asked again when a program writes it the next time.
      if (bytes && !recordIn(now)) return () => {};
      const saved = await savedCopies(dir, file);
      // On a shelf that a sync service brings from another computer, the copies before this one go last.
      if (!opens && saved[0]?.text === now) return () => {};
      const compared = saved.map((copy) => ({ ...copy, what: lossIn(dir, file, copy.text, now) }));
      return () => {
        copies = compared;
        const [last] = compared;
        const before = last && !last.what ? Buffer.from(last.text) : null;
        if (opens && bytes && isUtf8(bytes)) noteData(library, id, file, bytes, { before });
      };
    });
    for (const [age, { name, what }] of copies.entries()) {
      if (what) found.push({ what, path: await markOverwritten(dir, file, name) });
      else if (age > 0) await markOverwritten(dir, file, name); // somebody has put it back, and others may come
    }
  }
  return found;
}
