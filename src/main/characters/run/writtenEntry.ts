import { CORE_SECTIONS, nameKey, parseEntry, serializeEntry } from '../../../shared/characters/entry.ts';
import type { EntryJob } from '../../../shared/characters/prompts/index.ts';
import { parseBundle, tidyEntry } from '../../../shared/characters/reply/index.ts';
import { validateEntry } from '../../../shared/characters/validate.ts';
import type { ResolvedSet } from '../core/scopes.ts';

/** The entry in an AI's reply, without what the AI says around it. */
const entryIn = (reply: string): string => parseBundle(reply)[0]?.text ?? reply;

/**
 * What a reply lacks. Tidying would fill it, and nobody would see that the AI has left it out. Asked a second time, it may
 * leave out some sections.
 */
function gapsOf(text: string, isFirst: boolean): string[] {
  const { hasHeader, sections } = parseEntry(text);
  const headings = new Set(sections.map(({ heading }) => nameKey(heading.replace(/(?<![.:])[.:]+$/, ''))));
  return [
    ...(hasHeader ? [] : ['The entry must start with its header between two lines of ---.']),
    ...CORE_SECTIONS.filter((section) => (isFirst || !headings.size) && !headings.has(nameKey(section))).map(
      (section) => `"## ${section}" is missing.`,
    ),
  ];
}

/** The entry in the format, under the names that the run gave the person. */
function shape(text: string, job: EntryJob, { books, settings }: ResolvedSet): string {
  const entry = tidyEntry(text, { books, profiles: settings.profiles });
  const written = entry.header.get('aliases');
  const aliases = new Map<string, string>();
  for (const alias of [...(Array.isArray(written) ? written : []), ...job.aliases])
    if (alias.trim() && !aliases.has(nameKey(alias))) aliases.set(nameKey(alias), alias);
  aliases.delete(nameKey(job.name));
  const header = new Map(entry.header)
    .set('id', job.id)
    .set('name', job.name)
    .set('aliases', [...aliases.values()])
    .set('importance', job.importance);
  header.delete('unnamed');
  if (job.unnamed) header.set('unnamed', 'true');
  return serializeEntry({ ...entry, header });
}

/** An AI's reply as an entry, with what is wrong with it; `isFirst` counts each section that tidying has filled. */
export function checkedEntry(
  reply: string,
  job: EntryJob,
  set: ResolvedSet,
  isFirst: boolean,
): { text: string; faults: string[] } {
  const written = entryIn(reply);
  const text = shape(written, job, set);
  const { books, settings } = set;
  const { errors } = validateEntry(text, { id: job.id, books, profiles: settings.profiles, strict: true });
  return { text, faults: [...gapsOf(written, isFirst), ...errors.map(({ message }) => message)] };
}
