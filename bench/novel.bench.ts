import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { typeset } from '../src/main/pdf/threads/typesetJob.ts';
import { type Novel, novel } from '../test/fixtures/novel.ts';
import { compare } from './compare.ts';
import { typst } from './typst.ts';
import { typstSource } from './typstSource.ts';

// A whole novel, from its chapters to the finished print PDF, against Typst with the same text, font and page.

process.env.TALLOWMARK_DOCUMENTS = mkdtempSync(join(tmpdir(), 'novel-'));

const build = ({ manifest, texts }: Novel) => typeset('pdf', { manifest, texts, options: {} });

/** The first novel of a new process. */
const first = (way: 'ours' | 'typst') => () => ({
  took: Number(execFileSync(process.execPath, [join(import.meta.dirname, 'firstNovel.ts'), way], { encoding: 'utf8' })),
});

const whole = novel();
const { pages } = await build(whole);
console.log(`${pages} pages; at most ${Math.round(process.resourceUsage().maxRSS / 1024)} MB of memory`);
const source = typstSource(whole);
await compare('a novel as a print PDF / by Typst', { ours: () => build(whole), bare: () => typst(source), rounds: 9 });
await compare('the first novel after a start / by Typst, in a thread, too', {
  ours: first('ours'),
  bare: first('typst'),
  rounds: 9,
});
for (const share of [0.25, 0.5]) {
  const part = novel(share);
  const name = `the whole novel / ${share} of it`;
  await compare(name, { ours: () => build(whole), bare: () => build(part), rounds: 5 });
}
rmSync(process.env.TALLOWMARK_DOCUMENTS, { recursive: true, force: true });
