import assert from 'node:assert/strict';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { fontsDir, settingsPath, userData } from '../../../src/main/settings/paths.ts';

// The fonts of the computer are looked for where `WINDIR` says when the program starts.
const windows = mkdtempSync(join(tmpdir(), 'windows-'));
after(() => rmSync(windows, { recursive: true }));
process.env.WINDIR = windows;
const { newProgram } = await import('../program.ts');
const { fontAvailability, resolveFontFamily } = await import('../../../src/main/pdf/fonts/fonts.ts');

const { R, I } = resolveFontFamily('Literata')!;

test('of the files that are picked, good fonts are added and the others named', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const picked = (name: string, bytes: Uint8Array | string) => {
    const file = join(userData(), name);
    writeFileSync(file, bytes);
    return file;
  };
  const whole = readFileSync(R.src);
  const files = [
    picked('cut.ttf', whole.subarray(0, whole.length * 0.9)),
    picked('letter.ttf', 'Dear Sir'),
    picked('good.ttf', whole),
  ];
  mkdirSync(join(userData(), 'desktop/answers'), { recursive: true });
  writeFileSync(join(userData(), 'desktop/answers/1.json'), JSON.stringify(files));
  const reply = await program.ask('fonts:addFiles');
  assert.ok(reply.ok && !reply.data!.canceled);
  assert.equal(reply.data!.added.length, 1);
  assert.deepEqual(reply.data!.skipped, ['cut.ttf (not a readable font)', 'letter.ttf (not a readable font)']);

  const { id } = program.settings.customFonts[0]!;
  assert.ok(resolveFontFamily(id));
  const dir = fontsDir(program.settings.libraryPath);
  assert.equal(readdirSync(dir).length, 1);

  const settingsFile = settingsPath(program.settings.libraryPath);
  rmSync(settingsFile);
  mkdirSync(join(settingsFile, 'in the way'), { recursive: true });
  const refused = await program.ask('fonts:remove', id);
  assert.match(refused.ok ? '' : refused.error.message, /^The font was not removed, /);
  assert.ok((await fontAvailability()).some((font) => font.id === id));
  rmSync(settingsFile, { recursive: true });

  assert.ok((await program.ask('fonts:remove', id)).ok);
  assert.deepEqual([readdirSync(dir), program.settings.customFonts], [[], []]);
});

test('an installed family is added with its styles, and a font of another maker deletes no folder but its own', async (t) => {
  const program = await newProgram(t);
  mkdirSync(join(windows, 'Fonts'), { recursive: true });
  copyFileSync(R.src, join(windows, 'Fonts/R.ttf'));
  copyFileSync(I.src, join(windows, 'Fonts/I.TTF'));
  writeFileSync(join(windows, 'Fonts/none.otf'), 'no font');
  const installed = await program.ask('fonts:installed');
  assert.ok(installed.ok);
  const [family, ...others] = installed.data!;
  assert.deepEqual([family?.styles.toSorted(), others], [['I', 'R'], []]);
  const added = await program.ask('fonts:addInstalled', family!.family);
  assert.ok(added.ok);
  assert.deepEqual(Object.keys(added.data!.files).sort(), ['I', 'R']);
  assert.equal((await program.ask('fonts:addInstalled', 'Nowhere')).ok, false);

  const dir = fontsDir(program.settings.libraryPath);
  program.settings.customFonts = [{ id: 'custom:..', label: 'Trap', files: {} }];
  assert.ok((await program.ask('fonts:remove', 'custom:..')).ok);
  assert.ok(existsSync(dir));
});
