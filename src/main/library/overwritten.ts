import { isUtf8 } from 'node:buffer';
import { join } from 'node:path';
import type { OverwrittenData } from '../../shared/library/types.ts';
import { readIfThere } from '../disk.ts';
import { DATA_FILES, dataPlace, lastSaved, markOverwritten, noteData, recordIn, textIn } from './dataCopies.ts';
import type { Library } from './index.ts';
import { lossIn } from './losses.ts';

/**
 * What other programs wrote over of the writer's record, comments, sources and so on. Each loss is told once. With `opens`
 * the book is being opened: what the writer finds there is theirs from then on, whoever wrote it.
 */
export async function overwrittenData(library: Library, id: string, opens = false): Promise<OverwrittenData[]> {
  for (const file of DATA_FILES) await library.ownTexts.keep(dataPlace(id, file));
  const { dir } = await library.locate(id);
  const found: OverwrittenData[] = [];
  for (const file of DATA_FILES) {
    let [loss, name] = ['', ''];
    // A save of the writer's own in between would pass for another program's.
    await library.observe(async () => {
      const bytes = await readIfThere(join(dir, file));
      const saved = await lastSaved(dir, file);
      const before = saved && recordIn(saved.text);
      const now = bytes ? recordIn(textIn(bytes)) : {}; // nobody can tell while it cannot be understood
      const what = before && now ? lossIn(dir, file, before, now) : '';
      return () => {
        if (saved) [loss, name] = [what, saved.name];
        if (opens && bytes && now && isUtf8(bytes))
          noteData(library, id, file, bytes, { before: Buffer.from(saved?.text ?? '') });
      };
    });
    if (loss) found.push({ what: loss, path: await markOverwritten(dir, file, name) });
  }
  return found;
}
