import assert from 'node:assert/strict';
import fsPromises, { mkdtemp, open, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { decodeText, isPlainUtf8, legacyEncodingFor, writeFileAtomic } from '../../src/main/textFile/index.ts';

const bytes = (...parts: (Buffer | string | number)[]) =>
  Buffer.concat(parts.map((part) => (typeof part === 'number' ? Buffer.of(part) : Buffer.from(part as string))));
const utf16 = (text: string) => Buffer.from(text, 'utf16le');
const utf16be = (text: string) => utf16(text).swap16();
/** Letters given as their bytes in a code page. */
const latin = (text: string) => Buffer.from(text, 'latin1');

const ukrainian = latin('\xCF\xEE\xE3\xE0\xED\xEE \xE2\xF1\xE5.\n'); // Погано все.
type Flags = 'sure' | 'convertible' | 'partial';
const cases: [name: string, file: Buffer, lang: string, encoding: string, text: string, flags: Flags[]][] = [
  ['an empty file', bytes(), 'en', 'utf-8', '', ['sure']],
  ['only a UTF-8 mark', bytes(0xef, 0xbb, 0xbf), 'en', 'utf-8-bom', '', ['sure']],
  ['plain UTF-8', bytes('Ça, “là” 🌿\n'), 'en', 'utf-8', 'Ça, “là” 🌿\n', ['sure']],
  ['only a UTF-16 mark', bytes(0xff, 0xfe), 'en', 'utf-16le', '', ['sure', 'convertible']],
  ['a UTF-16 mark and half a unit', bytes(0xff, 0xfe, 0x41), 'en', 'utf-16le', '\uFFFD', ['partial']],
  ['UTF-16BE with its mark', bytes(0xfe, 0xff, utf16be('Äh')), 'en', 'utf-16be', 'Äh', ['sure', 'convertible']],
  ['UTF-32LE', bytes(0xff, 0xfe, 0, 0, 0x41, 0, 0, 0), 'en', 'binary', 'ÿþ\0\0A\0\0\0', []],
  ['UTF-16LE without a mark', utf16('“So?” – Ελένη'), 'en', 'utf-16le', '“So?” – Ελένη', ['sure', 'convertible']],
  ['UTF-16BE without a mark', utf16be('Così è.'), 'en', 'utf-16be', 'Così è.', ['sure', 'convertible']],
  ['one UTF-16 character', utf16('A'), 'en', 'binary', 'A\0', []],
  ['Windows-1252 that ends in a letter', latin('caf\xE9'), 'en', 'windows-1252', 'café', ['sure', 'convertible']],
  ['UTF-8 cut off', bytes('Né, c’é').subarray(0, -1), 'en', 'utf-8', 'Né, c’\uFFFD', ['partial']],
  ['a Russian file', ukrainian, 'ru', 'windows-1251', 'Погано все.\n', ['sure', 'convertible']],
  ['the same in an English book', ukrainian, 'en', 'windows-1252', 'Ïîãàíî âñå.\n', ['sure', 'convertible']],
  ['UTF-8 with UTF-16 lines', bytes('Né.\n', utf16('Là.\r\n')), 'en', 'mixed', 'Né.\nLà.\r\n', ['sure', 'convertible']],
  [
    '1252 with UTF-16 lines',
    bytes(latin('N\xE9.\n'), utf16('Là.\r\n')),
    'en',
    'mixed',
    'Né.\nLà.\r\n',
    ['convertible'],
  ],
  ['one line twice', bytes('Où ça?\n', latin('O\xF9 \xE7a?\n')), 'en', 'mixed', 'Où ça?\nOù ça?\n', ['convertible']],
  ['Japanese UTF-16', utf16('雨が降る。\n雨\n'), 'ja', 'utf-16le', '雨が降る。\n雨\n', ['sure', 'convertible']],
  ['one NUL in ASCII', bytes('a\0b'), 'en', 'binary', 'a\0b', []],
  ['a UTF-16 run cut off', utf16('Hello').subarray(0, -1), 'en', 'utf-16le', 'Hell\uFFFD', ['partial']],
  ['Greek bytes without a letter', latin('\xD2\xAA\xC1'), 'el', 'windows-1253', 'ÒªΑ', ['sure', 'convertible']],
];

for (const [name, file, lang, encoding, text, flags] of cases) {
  test(`decodes ${name}`, () => {
    const flag = (name: Flags) => flags.includes(name);
    assert.deepEqual(decodeText(file, legacyEncodingFor(lang)), {
      text,
      encoding,
      convertible: flag('convertible'),
      partial: flag('partial'),
      sure: flag('sure'),
    });
  });
}

test('Japanese text in a book of another language is a guess', () => {
  const { encoding, sure } = decodeText(utf16('雨が降る。\nabc\n'));
  assert.deepEqual([encoding, sure], ['mixed', false]);
});

test('a cut-off file is never plain UTF-8', () => {
  assert.ok(isPlainUtf8(decodeText(bytes(0xef, 0xbb, 0xbf, 'é'))));
  assert.ok(!isPlainUtf8(decodeText(bytes('é é').subarray(0, -1))));
});

let folder: string;
before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'textFile-'));
});
after(() => rm(folder, { recursive: true }));

/** Runs `work` with `rename` replaced, and returns what was flushed and renamed, in order. */
async function recorded(rename: typeof fsPromises.rename, work: () => Promise<unknown>): Promise<string[]> {
  const handle = await open(folder);
  const prototype = Object.getPrototypeOf(handle);
  await handle.close();
  const { sync } = prototype;
  const real = fsPromises.rename;
  const steps: string[] = [];
  prototype.sync = function () {
    steps.push('flush');
    return sync.call(this);
  };
  fsPromises.rename = (from, to) => {
    steps.push('rename');
    return rename(from, to);
  };
  syncBuiltinESMExports();
  try {
    await work();
  } finally {
    prototype.sync = sync;
    fsPromises.rename = real;
    syncBuiltinESMExports();
  }
  return steps;
}

test('an atomic write is flushed before it takes the place of the old text, and waits for a busy target', async () => {
  const file = join(folder, 'chapter.md');
  await writeFile(file, 'old');
  const { rename } = fsPromises;
  let refusals = 2;
  const steps = await recorded(
    async (from, to) => {
      if (refusals--) throw Object.assign(new Error('busy'), { code: 'EBUSY' });
      return rename(from, to);
    },
    () => writeFileAtomic(file, 'new', { delay: 1 }),
  );
  assert.deepEqual(steps, ['flush', 'rename', 'rename', 'rename']);
  assert.equal(await readFile(file, 'utf8'), 'new');
});

test('an atomic write that fails leaves the old text and nothing else', async () => {
  const file = join(folder, 'locked.md');
  await writeFile(file, 'old');
  for (const [code, renames] of [
    ['EBUSY', 6],
    ['EIO', 1],
  ] as const) {
    const refuse = () => Promise.reject(Object.assign(new Error('refused'), { code }));
    const steps = await recorded(refuse, () => assert.rejects(writeFileAtomic(file, 'new', { delay: 1 }), { code }));
    assert.equal(steps.filter((step) => step === 'rename').length, renames);
  }
  assert.equal(await readFile(file, 'utf8'), 'old');
  assert.deepEqual(
    (await readdir(folder)).filter((name) => name.endsWith('.tmp')),
    [],
  );
});

test('writes of one file at the same time do not mix', async () => {
  const file = join(folder, 'twice.md');
  const texts = Array.from({ length: 8 }, (_, i) => `${i}`.repeat(200_000));
  await Promise.all(texts.map((text) => writeFileAtomic(file, text)));
  assert.ok(texts.includes(await readFile(file, 'utf8')));
});
