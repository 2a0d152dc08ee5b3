/**
 * A writer types in the real window while agents, git and a full disk are at work in the book's folder. Afterwards each
 * word is where it belongs, or in a copy.
 *
 * Arguments: the seed, how many minutes of such evenings, and "disk" where a small one can be mounted.
 */
import { cp, mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Files, putFiles } from '../../main/library/shelf.ts';
import { Program } from '../program.ts';
import { Chance } from './chance.ts';
import { OtherPrograms } from './otherPrograms.ts';
import { SmallDisk } from './smallDisk.ts';
import { Words } from './words.ts';
import { Writer } from './writer.ts';

const LONGEST_EVENING = 3 * 60_000;
const LONGEST_WAIT = 60_000;

const chapter = (id: string) => ({ type: 'chapter', id, title: id, file: `chapters/${id}.md` });

const files = (autosaveSeconds: number): Files => ({
  'Tallowmark.config/settings.xml': `<TallowmarkSettings><General><AutosaveSeconds>${autosaveSeconds}</AutosaveSeconds></General></TallowmarkSettings>`,
  'Tallowmark/Tide/book.json': { title: 'Tide', body: ['ebb', 'flood', 'calm'].map(chapter) },
  'Tallowmark/Tide/chapters/ebb.md': 'At first.\n',
  'Tallowmark/Tide/chapters/flood.md': 'It rose.\n\nAnd rose.\n',
  'Tallowmark/Tide/chapters/calm.md': 'It rested.\n',
  'Tallowmark/Tide/characters/ann.md': '---\nid: ann\nname: Ann\n---\n\n## Looks\n\nTall.\n',
});

/** Answers what went wrong, and what was done until then. */
async function evening(seed: number, length: number, hasDisk: boolean): Promise<string | undefined> {
  const chance = new Chance(seed);
  const documents = await mkdtemp(join(tmpdir(), 'marrowleaf-'));
  const disk = hasDisk ? new SmallDisk(documents) : undefined;
  await disk?.mount();
  await putFiles(documents, files(1 + chance.below(5)));
  const program = new Program(documents, {});
  const words = new Words(documents);
  const story: string[] = [];
  const tell = (deed: string) => void story.push(`${new Date().toISOString().slice(11, 23)} ${deed}`);
  const book = join(program.bookshelf, 'Tide');
  const longestWait = Math.min(LONGEST_WAIT, length / 4);
  const writer = new Writer({ program, words, disk, tell, chance: new Chance(chance.below(1e9)) });
  const others = new OtherPrograms({ book, words, disk, tell, longestWait, chance: new Chance(chance.below(1e9)) });

  const faults: string[] = [];
  let picture: Buffer | undefined;
  try {
    await writer.start();
    const end = performance.now() + length;
    const work = others.work();
    while (performance.now() < end) await writer.goOn();
    others.end();
    await work;
    await disk?.empty();
    tell('the end');
    await writer.close();
    await writer.start().catch(() => {}); // a book that cannot be opened has notices, too
    await sleep(1500);
    await writer.close();
    faults.push(...(await words.faults()));
  } catch (error) {
    others.end();
    faults.push(String(error));
    picture = await program.page?.screenshot().catch(() => undefined);
  }
  console.log(`seed ${seed}: ${story.length} deeds, ${words.count()}, ${faults.length} faults`);
  if (faults.length) {
    const left = await mkdtemp(join(tmpdir(), `evening-${seed}-`));
    await cp(documents, left, { recursive: true, filter: (path) => !path.includes('.userdata/browser') });
    if (picture) await writeFile(join(left, 'window.png'), picture);
    story.unshift(`Seed ${seed}; what was left lies in ${left}`, ...faults);
  }
  disk?.unmount();
  await program.remove();
  return faults.length ? [...story, program.log].join('\n') : undefined;
}

const [seed = Date.now() % 1e6, minutes = 0.15] = process.argv.slice(2, 4).map(Number);
const hasDisk = process.argv[4] === 'disk';
const end = performance.now() + minutes * 60_000;
for (let next = seed; next === seed || performance.now() < end; next++) {
  const fault = await evening(next, Math.min(LONGEST_EVENING, minutes * 60_000), hasDisk);
  if (!fault) continue;
  console.log(fault);
  process.exitCode = 1;
}
