import { CharacterRuns } from '../../../src/main/characters/run/index.ts';
import { Library } from '../../../src/main/library/index.ts';
import { castAnswer, subjectOf } from './castWriter.ts';

// Begins a run over the book "two" whose AI answers some requests and then none. By then it prints what it was asked.

const [root = '', folder = '', answered = ''] = process.argv.slice(2);
const asked: string[] = [];
const runs = new CharacterRuns({
  library: new Library({ getRoot: () => root }),
  aiWork: new Set(),
  folder: () => folder,
  send: () => {},
  async complete(_provider, question) {
    asked.push(subjectOf(question));
    if (asked.length <= Number(answered)) return { text: castAnswer(question), cut: false };
    await new Promise((resolve) => setTimeout(resolve, 200)); // The last answers are saved by then.
    console.log(JSON.stringify(asked));
    return new Promise(() => setInterval(() => {}, 1000));
  },
});
const service = { provider: 'openai', apiKey: 'x', model: '', timeoutMs: 1000 };
runs.start({ kind: 'book', id: 'two' }, { ...service, bookIds: ['two'] });
