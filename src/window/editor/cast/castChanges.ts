import { addToHeaderList } from '../../../shared/characters/edit.ts';
import type { ipcInvoke } from '../../app/request.ts';
import type { LoadedCast } from './bookCast.ts';

/** What the writer makes of a name in the chapter that nobody of the cast has. */

type Request = typeof ipcInvoke;

export const addPerson = (request: Request, { scope }: LoadedCast, name: string): Promise<unknown> =>
  request('characters:create', scope, { name });

/** Adds a name to those of a person. Nothing else in the entry changes, and nothing at all when it is there already. */
export async function addAlias(request: Request, cast: LoadedCast, id: string, name: string): Promise<void> {
  const { scope, byId } = cast;
  const { text } = await request('characters:read', scope, id);
  const changed = addToHeaderList(text, 'aliases', name);
  if (changed === undefined) {
    const whose = byId.get(id)?.name ?? 'that entry';
    throw new Error(`The header of ${whose} can’t be read, so the name was not added. Open the entry to see why.`);
  }
  if (changed !== text) await request('characters:write', scope, id, changed, { base: text });
}

/** The name is nobody's, and is not offered again. */
export const setAside = (request: Request, { scope, ignored }: LoadedCast, name: string): Promise<unknown> =>
  request('characters:settings', scope, { ignoredNames: [...ignored, name] });

export const listAgain = (request: Request, { scope, ignored }: LoadedCast, name: string): Promise<unknown> =>
  request('characters:settings', scope, { ignoredNames: ignored.filter((other) => other !== name) });
