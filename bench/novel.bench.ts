import { mkdtempSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { NodeCompiler } from '@myriaddreamin/typst-ts-node-compiler';
import { typeset } from '../src/main/pdf/typesetJob.ts';
import { type Novel, novel } from '../test/fixtures/novel.ts';
import { compare } from './compare.ts';

// A whole novel, from its chapters to the finished print PDF, against Typst with the same text, font and page.

process.env.TALLOWMARK_DOCUMENTS = mkdtempSync(join(tmpdir(), 'novel-'));

const build = ({ manifest, texts }: Novel) => typeset('pdf', { manifest, texts, options: {} });

/** Ends the thread that waits for another job, so that the next one starts afresh. */
const endThread = async (): Promise<void> => {
  const { manifest } = novel(0);
  const stop = () => {
    throw new Error('stopped');
  };
  await typeset('resolution', { manifest, texts: {}, options: {} }, { onProgress: stop }).catch(() => {});
  // It takes a moment to give its memory back.
  await setTimeout(200);
};

const fonts = dirname(createRequire(import.meta.url).resolve('@expo-google-fonts/eb-garamond/package.json'));
const compiler = NodeCompiler.create({
  fontArgs: [{ fontPaths: ['400Regular', '400Regular_Italic', '700Bold'].map((cut) => join(fonts, cut)) }],
});

const escaped = (text: string): string =>
  text.replace(/[\\#$*_`<>@=~[\]"'/]/g, String.raw`\$&`).replace(/^[-+\d]/, String.raw`\$&`);

const typstSource = ({ manifest, paragraphs }: Novel): string => `
#set page(width: 5.5in, height: 8.5in, margin: (y: .75in, inside: .875in, outside: .6in), numbering: "1")
#set text(font: "EB Garamond", size: 11.5pt, lang: "en", hyphenate: true, top-edge: .7em, bottom-edge: -.3em)
#set par(justify: true, first-line-indent: .3in, leading: .4em, spacing: .4em)
#show heading: it => { pagebreak(weak: true); v(2in); align(center, it); v(1in) }
#outline()
${[...manifest.front, ...manifest.body]
  .map(({ id, title }) => `= ${escaped(String(title))}\n\n${paragraphs[id]!.map(escaped).join('\n\n')}`)
  .join('\n\n')}`;

const typst = (source: string): void => {
  // It remembers what it set before; each run starts afresh, as ours does.
  compiler.evictCache(0);
  compiler.pdf({ mainFileContent: source });
};

const whole = novel();
const { pages } = await build(whole);
console.log(`${pages} pages; at most ${Math.round(process.resourceUsage().maxRSS / 1024)} MB of memory`);
const source = typstSource(whole);
await compare('a novel as a print PDF / by Typst', { ours: () => build(whole), bare: () => typst(source), rounds: 5 });
await compare('the same in a thread that has yet to start / by Typst', {
  ours: async () => {
    await endThread();
    const start = performance.now();
    await build(whole);
    return { took: performance.now() - start };
  },
  bare: () => typst(source),
  rounds: 5,
});
for (const share of [0.25, 0.5]) {
  const part = novel(share);
  const name = `the whole novel / ${share} of it`;
  await compare(name, { ours: () => build(whole), bare: () => build(part), rounds: 5 });
}
rmSync(process.env.TALLOWMARK_DOCUMENTS, { recursive: true, force: true });
