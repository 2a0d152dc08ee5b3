import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { CharacterRuns } from '../../../src/main/characters/run/index.ts';
import { Library } from '../../../src/main/library/index.ts';
import { castAnswer, subjectOf } from './castWriter.ts';

// Begins a run over the book "two" whose AI answers some requests and then none. By then it prints what it was asked.

const [root = '', folder = '', answered = ''] = process.argv.slice(2);
const asked: string[] = [];

/** How many answers the run has saved so far. */
async function saved(): Promise<number> {
  const file = (await readdir(folder).catch(() => [])).find((name) => name.endsWith('.json'));
  if (!file) return 0;
  const { chapters, entries } = JSON.parse(await readFile(join(folder, file), 'utf8'));
  return Object.keys({ ...chapters, ...entries }).length;
}

const before = await saved();
const runs = new CharacterRuns({
  library: new Library({ getRoot: () => root }),
  aiWork: new Set(),
  folder: () => folder,
  send: () => {},
  async complete(_provider, question) {
    asked.push(subjectOf(question));
    if (asked.length <= Number(answered)) return { text: castAnswer(question), cut: false };
    while ((await saved()) < before + Number(answered)) await sleep(20);
    console.log(JSON.stringify(asked));
    return new Promise(() => setInterval(() => {}, 1000));
  },
});
const service = { provider: 'openai', apiKey: 'x', model: '', timeoutMs: 1000 };
runs.start({ kind: 'book', id: 'two' }, { ...service, bookIds: ['two'] });
