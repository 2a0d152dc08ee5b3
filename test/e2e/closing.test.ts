import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { test } from 'node:test';
import { canMount, DEAD, onDrive } from '../drives.ts';
import { putFiles } from '../main/library/shelf.ts';
import { pageWaits } from './keyboard.ts';
import { Program, startProgram } from './program.ts';

const books = {
  'Tides/book.json': JSON.stringify({ body: [{ type: 'chapter', id: 'one', title: 'One', file: 'chapters/one.md' }] }),
  'Tides/chapters/one.md': 'At first.\n',
};

/** The program saves by itself after ten minutes only. */
const files = {
  'Tallowmark.config/settings.xml':
    '<TallowmarkSettings><General><AutosaveSeconds>600</AutosaveSeconds></General></TallowmarkSettings>',
};

const cases: Record<string, { env?: Record<string, string>; skip?: boolean; end(program: Program): Promise<unknown> }> =
  {
    'a sentence typed right before the window closes is in the chapter': { end: (program) => program.close() },
    'so it is when the disk holds up the save for longer than the window waits for an answer': {
      env: { NODE_OPTIONS: '--import=./test/e2e/slowDisk.ts' },
      end: (program) => program.close(),
    },
    'and when the page is loaded anew': {
      async end(program) {
        await program.page.keyboard.press('Control+r');
        await program.page.getByRole('button', { name: 'Continue writing' }).last().waitFor();
        await program.close();
      },
    },
    'and when the computer is shut down, to which the writer has to turn to another window': {
      async end(program) {
        await program.page.evaluate(() => window.dispatchEvent(new Event('blur')));
        await program.page.getByText(/^Saved \d/).waitFor();
        program.process.kill('SIGKILL');
        await program.ended();
      },
    },
    'and when the terminal that the program was started from is closed': {
      skip: process.platform === 'win32', // where only the terminal itself can tell the program
      end(program) {
        program.process.stdout!.destroy();
        program.process.stderr!.destroy();
        program.process.kill('SIGHUP');
        return program.ended();
      },
    },
  };
for (const [name, { env, skip, end }] of Object.entries(cases))
  test(name, { skip }, async () => {
    await using program = await startProgram({ books, files, env });
    const { page } = program;
    await page.getByRole('button', { name: 'Continue writing' }).last().click();
    await page.getByRole('textbox', { name: 'Chapter text' }).getByText('At first.').click();
    await page.keyboard.press('End');
    await page.keyboard.type(' At last.');
    await end(program);
    assert.equal(await readFile(join(program.bookshelf, 'Tides/chapters/one.md'), 'utf8'), 'At first. At last.\n');
  });

test('a window that is closed while words are replaced in the whole book says so, and closes when that is done, not when it fails', async () => {
  const names = ['One', 'Two', 'Three', 'Four'].map((name) => `Harbour/${name}.md`);
  const books = Object.fromEntries(names.map((name) => [name, 'The harbour.\n']));
  // The one loaded last is asked first: a disk that is held says only afterwards that it is full.
  const disk = ['fullDisk', 'heldDisk'].map((name) => `--import=./test/e2e/${name}.ts`).join(' ');
  await using program = await startProgram({ books, env: { NODE_OPTIONS: disk } });
  const { page } = program;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('Continue writing').click();
  await page.getByLabel('Chapter text').press('Control+h');
  await button('Whole book').click();
  await page.getByLabel('Find', { exact: true }).fill('harbour');
  await page.keyboard.press('Enter');
  await page.getByText('4 matches in 4 chapters').waitFor();
  await page.getByLabel('Replace with').fill('port');
  const [full, held] = ['full', 'held'].map((state) => join(program.documents, state)) as [string, string];
  /** Answers with the window asked to close, and the replacement still going on. */
  const closeMeanwhile = async () => {
    await writeFile(held, '');
    await button('Replace all in book').click();
    await button('Replace all').click();
    await page.close({ runBeforeUnload: true });
    await page.getByText('Replacing in the whole book…').waitFor();
  };
  await writeFile(full, '');
  await closeMeanwhile();
  await rm(held);
  await page.getByText(/^Replace stopped: .* The disk is full\.$/).waitFor();
  await rm(full);
  await closeMeanwhile();
  await pageWaits(page, 11_000); // longer than one save may take
  await rm(held);
  await program.ended();
  for (const name of names) assert.equal(await readFile(join(program.bookshelf, name), 'utf8'), 'The port.\n');
});

/** Its documents folder has a drive at "away" that does not answer. */
class BesideDeadDrive extends Program {
  readonly drive = join(this.documents, 'away');

  protected override command(): [string, ...string[]] {
    return [...onDrive(DEAD, this.drive), ...super.command()];
  }
}

const begun = { '.userdata/computer.json': { bookshelf: '' }, 'Tallowmark/Tide/One.md': 'The sea.\n' };
const guides = ['README.md', 'AGENTS.md', 'CLAUDE.md'].map((name) => `Tallowmark/${name}`);
for (const [name, files, onIt, shown] of [
  ['a first start says that its bookshelf does not answer', {}, ['Tallowmark'], 'text=cannot be reached'],
  ['a window closes while the program waits for the drive of the bookshelf', begun, guides, '.boot'],
] as const)
  test(name, { skip: process.platform !== 'linux' }, async (t) => {
    const program = new BesideDeadDrive(await mkdtemp(join(tmpdir(), 'marrowleaf-')), {});
    t.after(() => program.remove());
    await mkdir(program.drive);
    if (!canMount(DEAD, program.drive)) return t.skip('no drive can be mounted here');
    await putFiles(program.documents, files);
    for (const path of onIt) await symlink(join(program.drive, basename(path)), join(program.documents, path));
    program.process = program.launch();
    await program.attach();
    await program.page.locator(shown).waitFor();
    await program.close();
  });

test('the program ends though one of its threads never does, and opens again', {
  skip: process.platform !== 'linux',
}, async () => {
  await using program = await startProgram({ books, env: { NODE_OPTIONS: '--import=./test/e2e/hungThread.ts' } });
  await program.restart();
  await program.page.getByText('Tides').first().waitFor();
});
