import { join } from 'node:path';
import { startProgram } from '../test/e2e/program.ts';
import { compare } from './compare.ts';

// How long the window is busy with a key in a title, while the review lists few sections or many.

const manuscript = (chapters: number) =>
  Array.from({ length: chapters }, (_, at) => `# Chapter ${at + 1}\n\nThe bus put her down at the bridge.\n`).join(
    '\n',
  );

const reviewOf = async (chapters: number) => {
  const program = await startProgram({ files: { 'in/Weir.md': manuscript(chapters) } });
  const { page } = program;
  await program.answerDialog(join(program.documents, 'in/Weir.md'));
  await page.getByRole('button', { name: 'Import manuscript' }).click();
  await page.getByRole('dialog').getByRole('textbox', { name: 'Title', exact: true }).nth(9).focus();
  await page.evaluate(`
    globalThis.painted = () => new Promise((done) => requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => done(performance.now());
      port2.postMessage(0);
    }));
    globalThis.noteKey = () => {
      globalThis.shown = new Promise((done) => {
        addEventListener('keydown', ({ timeStamp }) => painted().then((end) => done(end - timeStamp)), { once: true });
      });
    };
  `);
  return {
    program,
    async key() {
      await page.evaluate('noteKey()');
      await page.keyboard.press('a');
      return { took: (await page.evaluate('shown')) as number };
    },
  };
};

const [few, many] = [await reviewOf(30), await reviewOf(1000)];
await compare('a key in a title of a review with 1,000 sections / with 30', {
  ours: many.key,
  bare: few.key,
  rounds: 60,
});
for (const { program } of [few, many]) {
  await program.page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click(); // or the window asks about the titles
  await program[Symbol.asyncDispose]();
}
