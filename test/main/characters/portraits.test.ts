import assert from 'node:assert/strict';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, beforeEach, type TestContext, test } from 'node:test';
import sharp from 'sharp';
import { listPictureModels, pickPictureModel } from '../../../src/main/ai/pictures/models.ts';
import { fitPortrait } from '../../../src/main/characters/fitPortrait.ts';
import { ShownPictures } from '../../../src/main/characters/shownPictures.ts';
import type { IpcReply } from '../../../src/shared/channels/index.ts';
import { AiServices, keyOf } from '../../ai/services.ts';
import { newComputer } from '../computer.ts';
import { putFiles } from '../library/shelf.ts';
import { newProgram } from '../program.ts';
import { person } from './cast.ts';

const services = await AiServices.start();
process.env.MARROWLEAF_AI_HOSTS = services.hosts;
after(() => services[Symbol.asyncDispose]());
beforeEach(() => services.requests.splice(0));

/** Dark at the top left, light at the bottom right, and wider than high. */
const scene = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 4, background: '#0000' } }).composite([
    { input: { create: { width: width / 2, height: height / 2, channels: 3, background: '#800' } }, left: 0, top: 0 },
  ]);
services.picture = await scene(600, 400).png().toBuffer();

test('a picture becomes upright, small and opaque', async () => {
  const pixel = async (data: Uint8Array, left: number, top: number) => [
    ...(await sharp(data).extract({ left, top, width: 1, height: 1 }).raw().toBuffer()),
  ];
  const photo = await scene(2000, 1500)
    .flatten({ background: '#fff' })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer();
  const turned = await fitPortrait(photo);
  assert.deepEqual([turned.width, turned.height, turned.ext], [768, 1024, 'jpg']);
  assert.ok((await pixel(turned.data, 700, 50))[0]! < 150, 'the dark corner is at the top right');
  const small = await fitPortrait(await scene(60, 40).png().toBuffer());
  assert.deepEqual([small.width, small.height], [60, 40]);
  assert.deepEqual(await pixel(small.data, 55, 35), [255, 255, 255]);
  const broken = Buffer.from('RIFF1234WEBPVP8 but no more of it');
  assert.equal((await fitPortrait(broken)).ext, 'webp');
  for (const bytes of [Buffer.from('GIF89a, and more bytes'), Buffer.concat([broken, Buffer.alloc(3 * 1024 * 1024)])])
    await assert.rejects(fitPortrait(bytes), { code: 'BAD_PICTURE' });
});

test('only the last pictures shown can be kept, each once', async () => {
  const pictures = new ShownPictures();
  const tokens: string[] = [];
  for (let count = 0; count < 7; count++) tokens.push((await pictures.show(services.picture)).token);
  const keep = (at: number) => pictures.keep(tokens[at]!, async ({ ext }) => ext);
  await assert.rejects(keep(0), { code: 'GONE' });
  assert.equal(await keep(1), 'jpg');
  await assert.rejects(keep(1), { code: 'GONE' });
});

test('the newest model that is meant to last comes first', async (t) => {
  newComputer(t);
  assert.equal(pickPictureModel('openai', ['gpt-image-1', 'gpt-image-2']), 'gpt-image-2');
  assert.equal(pickPictureModel('openai', ['a-3-mini', 'a-2', 'a-2.5']), 'a-2.5');
  assert.equal(pickPictureModel('openai', ['a-3-mini']), 'a-3-mini');
  const list = async (provider: 'openai' | 'google' | 'xai') => {
    const found = await listPictureModels(provider, keyOf(provider));
    return found.ok ? found.models.map(({ id }) => id) : found.error.kind;
  };
  assert.deepEqual(await list('openai'), ['gpt-image-1']);
  assert.deepEqual(await list('google'), ['gemini-3.5-flash-image']);
  assert.deepEqual(await list('xai'), ['grok-imagine-image']);
  services.fail('xai', { status: 404 });
  assert.deepEqual(await list('xai'), ['grok-imagine-image']);
  services.fail('xai', { status: 500 });
  assert.equal(await list('xai'), 'overloaded');
});

const SCOPE = { kind: 'book', id: 'two' } as const;

async function programWithAnn(t: TestContext) {
  const program = await newProgram(t);
  const { libraryPath, providers } = program.settings;
  for (const id of ['openai', 'google', 'xai'] as const) providers[id].apiKey = keyOf(id);
  await putFiles(libraryPath, {
    'Two/book.json': { id: 'two', title: 'Two' },
    'Two/characters/ann.md': person('ann', 'Ann'),
  });
  const make = (provider: string, more: { reference?: boolean; book?: string; model?: string } = {}) =>
    program.ask('characters:portraitMake', {
      scope: SCOPE,
      id: 'ann',
      book: '',
      provider,
      model: `a-${provider}-image`,
      prompt: 'Tall.',
      reference: false,
      ...more,
    });
  return { program, make, folder: join(libraryPath, 'Two/characters') };
}

const failure = (reply: IpcReply<unknown>) => (reply.ok ? '' : `${reply.error.code}: ${reply.error.message}`);

test('each service makes a portrait, alone and after the main one, and no key is told', async (t) => {
  const lines: string[] = [];
  for (const method of ['log', 'warn', 'error'] as const)
    t.mock.method(console, method, (...words: unknown[]) => void lines.push(words.join(' ')));
  const { program, make, folder } = await programWithAnn(t);
  const first = await make('openai');
  assert.ok(first.ok && first.data!.url.startsWith('data:image/jpeg;base64,'), failure(first));
  const kept = await program.ask('characters:portraitSave', SCOPE, 'ann', { book: '', token: first.data!.token });
  assert.ok(kept.ok && kept.data === 'ann.jpg');
  const main = await readFile(join(folder, 'ann.jpg'));
  for (const provider of ['openai', 'google', 'xai'])
    for (const reference of [false, true]) assert.equal(failure(await make(provider, { reference })), '');
  const { body } = services.requests.at(-1)!;
  assert.equal(body.image.url, `data:image/jpeg;base64,${main.toString('base64')}`);

  const filtered = {
    error: { code: 'moderation_blocked', message: `Rejected by the safety system. ${keyOf('openai')}` },
  };
  services.fail('openai', { status: 400, body: filtered });
  services.fail('google', { status: 200, body: { promptFeedback: { blockReason: 'PROHIBITED_CONTENT' } } });
  services.fail('xai', { status: 200, body: { data: [{ respect_moderation: false }] } });
  const refused = [failure(await make('openai')), failure(await make('google')), failure(await make('xai'))];
  for (const message of refused) assert.match(message, /turned down this portrait/);
  assert.match(refused[1]!, /\(prohibited content\)/);
  assert.doesNotMatch([...lines, ...refused, ...program.log].join('\n'), /-key-0123/);
  assert.deepEqual(
    (await readdir(folder)).filter((name) => name !== '.versions'),
    ['ann.jpg', 'ann.md'],
  );
});

test('nothing is paid for that could not be kept, and a chosen file must be a picture', async (t) => {
  t.mock.method(console, 'warn', () => {});
  t.mock.method(console, 'error', () => {});
  const { program, make, folder } = await programWithAnn(t);
  assert.match(failure(await make('openai', { book: 'Three' })), /^NOT_FOUND/);
  assert.match(failure(await make('deepseek')), /Unknown provider/);
  assert.match(failure(await make('openai', { model: '' })), /Choose an image model/);
  assert.equal(services.requests.length, 0);
  const choose = async (bytes: Uint8Array) => {
    const file = join(folder, 'chosen');
    await writeFile(file, bytes);
    program.desktop.showDialog = async () => [file];
    return program.ask('characters:portraitPick');
  };
  assert.match(failure(await choose(Buffer.from('No picture at all'))), /isn’t a PNG/);
  const picked = await choose(services.picture);
  assert.ok(picked.ok && picked.data?.width === 600);
});

test('a picture that lies at an address is fetched there, without the key', async (t) => {
  const { make } = await programWithAnn(t);
  const real = globalThis.fetch;
  const asked: unknown[] = [];
  t.mock.method(globalThis, 'fetch', (...args: Parameters<typeof fetch>) => {
    if (!String(args[0]).startsWith('https://pictures.test/')) return real(...args);
    asked.push(args[1]?.headers);
    return Promise.resolve(new Response(Uint8Array.from(services.picture)));
  });
  services.fail('xai', { status: 200, body: { data: [{ url: 'https://pictures.test/1.png' }] } });
  assert.equal(failure(await make('xai')), '');
  assert.deepEqual(asked, [undefined]);
});
