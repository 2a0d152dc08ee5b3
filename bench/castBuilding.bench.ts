import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { complete } from '../src/main/ai/client/index.ts';
import { CharacterRuns } from '../src/main/characters/run/index.ts';
import { Library } from '../src/main/library/index.ts';
import { allChapters } from '../src/shared/book/structure/index.ts';
import { looksLikeBundle, parseBundle } from '../src/shared/characters/reply/index.ts';
import { AiServices, keyOf } from '../test/ai/services.ts';
import { novel } from '../test/fixtures/novel.ts';
import { compare } from './compare.ts';

// A reply of 30 million characters, as AIs write them and as they never should.
const LENGTH = 30_000_000;
const filled = (part: string) => part.repeat(Math.ceil(LENGTH / part.length)).slice(0, LENGTH);
const entry = `=== characters/ann.md ===\n---\nid: ann\nname: Ann\n---\n\n## Quirks\n\n${'She hums when she is alone. '.repeat(5)}\n\n`;
const replies = {
  'in a bundle': filled(entry),
  'without mark lines': filled(entry.slice(entry.indexOf('---'))),
  'of equals signs': filled('='),
  'of blanks': filled(' '),
  'of empty lines': filled('\n'),
  'of backticks': filled('```\n'),
  'of rules': filled('---\n'),
  'of mark lines': filled('=== a.md ===\n'),
};
const splitting = replies['in a bundle'];
for (const [shape, reply] of Object.entries(replies))
  await compare(`a reply ${shape} read / the one in a bundle split into lines`, {
    ours: () => looksLikeBundle(reply) && parseBundle(reply),
    bare: () => splitting.split(/\r\n|\r|\n/),
    rounds: 3,
  });

// A whole novel read for its people by an AI that answers at once.
await using services = await AiServices.start();
const folder = await mkdtemp(join(tmpdir(), 'marrowleaf-bench-'));
process.env.TALLOWMARK_DOCUMENTS = folder;
process.env.MARROWLEAF_AI_HOSTS = services.hosts;
const { manifest, texts } = novel();
const PEOPLE = ['Ahab', 'Ishmael', 'Queequeg', 'Starbuck', 'Stubb', 'Flask', 'Pip', 'Tashtego', 'Daggoo', 'Fedallah'];
services.say = (_system, user) => {
  const chapter = user.slice(user.indexOf('<chapter>'));
  const facts = [{ field: 'Events', text: 'Goes to sea once more, against better knowledge.' }];
  const people = PEOPLE.filter((name) => chapter.includes(name)).map((name) => ({ name, facts }));
  return { content: JSON.stringify({ people, pov: 'Ishmael' }) };
};
const book = join(folder, 'Books/Novel');
await mkdir(book, { recursive: true });
for (const { chapter } of allChapters(manifest)) {
  chapter.file = `${chapter.id}.md`;
  await writeFile(join(book, chapter.file), texts[chapter.id]!);
}
await writeFile(join(book, 'book.json'), JSON.stringify(manifest));

const library = new Library({ getRoot: () => join(folder, 'Books') });
const scope = { kind: 'book', id: manifest.id } as const;
const service = { provider: 'openai', apiKey: keyOf('openai'), model: 'm', timeoutMs: 60_000 };
const runFile = join(folder, 'runs', `book-${manifest.id}.json`);
const questions: Parameters<typeof complete>[1][] = [];

async function readNovel() {
  await rm(runFile, { force: true });
  questions.length = 0;
  const start = performance.now();
  let took = 0;
  await new Promise<void>((resolve) => {
    const runs = new CharacterRuns({
      library,
      aiWork: new Set(),
      folder: () => join(folder, 'runs'),
      complete(provider, question) {
        questions.push(question);
        return complete(provider, question);
      },
      send({ phase, message }) {
        if (phase === 'error') throw new Error(message);
        if (phase === 'write' && !took) {
          took = performance.now() - start;
          runs.stop(); // which is reported as well
        }
        if (phase === 'stopped') resolve();
      },
    });
    runs.start(scope, { ...service, bookIds: [manifest.id] });
  });
  return { took };
}
await readNovel();
const finished = await readFile(runFile);
const asked = questions.slice(0, Object.keys(texts).length);
await compare('a novel read chapter by chapter / its requests, each with the finished run file written and flushed', {
  ours: readNovel,
  async bare() {
    for (const question of asked) {
      await complete('openai', question);
      await writeFile(`${runFile}.bare`, finished, { flush: true });
    }
  },
  rounds: 3,
});
console.log(`(${asked.length} requests, a run file of ${(await stat(runFile)).size >> 10} KB)`);
await rm(folder, { recursive: true });
