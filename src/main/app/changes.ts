import { CHANNELS, type Channel, type EventName, type EventPayload } from '../../shared/channels/index.ts';
import type { SetScope } from '../../shared/characters/types.ts';
import { logFailure } from '../log.ts';
import { type Program, send } from './program.ts';

// Whoever changes a book, a cast or a series, cloud sync and the prompt files have to follow.

const isScope = (value: unknown): value is SetScope => Boolean(Object(value).kind);

/** The series that a request changed, by the mark of its channel; empty for none. */
function seriesOf(channel: Channel, args: unknown[], result: unknown): string {
  const { series } = CHANNELS[channel];
  const found = {
    first: () => args[0],
    second: () => args[1],
    result: () => Object(result).id,
    shared: () => Object(Object(result).shared).id,
  };
  return String((series && found[series]()) ?? '');
}

/** Marks what a request changed as waiting for cloud sync, and has the prompt files follow. Fails no request. */
export function noteWrite(program: Program, channel: Channel, args: unknown[], result: unknown): void {
  try {
    for (const key of changedBy(channel, args, result)) program.cloud?.markDirty(key);
  } catch (error) {
    logFailure('cloud', error);
  }
  void refreshPrompts(program, channel, args, result).catch(() => {});
}

function* changedBy(channel: Channel, args: unknown[], result: unknown): Generator<string> {
  const { writes, moreBooks } = CHANNELS[channel];
  const series = seriesOf(channel, args, result);
  if (series) yield `series:${series}`;
  if (moreBooks) for (const id of Object(result).books ?? []) yield String(id);
  if (writes === 'book') yield String(args[0] ?? '');
  if (writes === 'newBook') yield String(Object(result).id || 'library');
  if (writes === 'fonts') yield 'fonts';
  if (writes === 'set') {
    const scope: Partial<SetScope> = isScope(args[0]) ? args[0] : Object(Object(result).scope);
    yield scope.kind === 'series' ? `series:${scope.id}` : (scope.id ?? '');
  }
}

/** Prompt files list a set's books and settings for AI programs; they follow where they are kept already. */
async function refreshPrompts(program: Program, channel: Channel, args: unknown[], result: unknown): Promise<void> {
  const { prompts } = CHANNELS[channel];
  const series = seriesOf(channel, args, result);
  let scope: SetScope | undefined;
  if (series) scope = { kind: 'series', id: series };
  else if (prompts === 'set') scope = args[0] as SetScope;
  else if (prompts === 'setOfBook') scope = await program.library.characters.scopeForBook(String(args[0]));
  if (scope) await program.library.characters.writePrompts(scope, { onlyIfThere: true });
}

/** Passes the watcher's news to cloud sync and to the window. */
export function relay<E extends Extract<EventName, 'library:changed' | 'book:changed' | 'characters:changed'>>(
  program: Pick<Program, 'window' | 'cloud'>,
  event: E,
  payload: EventPayload<E>,
): void {
  const { cloud } = program;
  const { bookId, scope } = payload as { bookId?: string; scope?: SetScope };
  const id = bookId ?? scope?.id;
  if (id) {
    const noted = scope?.kind === 'series' ? cloud?.noteSeriesDiskChange(id) : cloud?.noteDiskChange(id);
    noted?.catch(() => {});
  }
  send(program, event, ...([payload] as never));
}
