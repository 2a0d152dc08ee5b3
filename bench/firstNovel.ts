import { novel } from '../test/fixtures/novel.ts';

// A process that typesets its first novel, with `ours` or `typst`, and prints the milliseconds that this took. The
// program runs when a writer prints, so its modules are there; the thread that typesets has yet to start.

const whole = novel();
const makers = {
  async ours() {
    const { typeset } = await import('../src/main/pdf/typesetJob.ts');
    return () => typeset('pdf', { manifest: whole.manifest, texts: whole.texts, options: {} });
  },
  async typst() {
    const { typst, typstSource } = await import('./typst.ts');
    const source = typstSource(whole);
    return () => typst(source);
  },
};
const make = await makers[process.argv[2] as keyof typeof makers]();
const start = performance.now();
await make();
console.log(performance.now() - start);
process.exit();
