import { randomBytes } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { Shell } from '../src/shell/index.ts';
import { compare } from './compare.ts';

const PICTURES = 20;
const CALLS = 200;

const size = { width: 600, height: 400, channels: 3 } as const;
const picture = await sharp(randomBytes(600 * 400 * 3), { raw: size })
  .jpeg({ quality: 92 })
  .toBuffer(); // some 300 KB

const profile = await mkdtemp(join(tmpdir(), 'marrowleaf-bench-'));
const shell = await Shell.create({
  profile,
  serve: ({ url }) =>
    url.startsWith('picture:')
      ? new Response(new Uint8Array(picture), { headers: { 'content-type': 'image/jpeg' } })
      : new Response('<!doctype html>', { headers: { 'content-type': 'text/html' } }),
  allowed: /^(https:\/\/bench\.invalid|picture:)\//,
  onLink: () => {},
});
shell.handle('echo', (value: unknown) => value);
const window = await shell.open({
  url: 'https://bench.invalid/',
  width: 800,
  height: 600,
  allow: { requests: ['echo'], events: [] },
});

await compare(`${CALLS} requests of the page answered / as many bare questions to the browser`, {
  ours: () => window.evaluate(`(async () => { for (let i = 0; i < ${CALLS}; i++) await bookApi.invoke('echo', i) })()`),
  async bare() {
    for (let call = 0; call < CALLS; call++) await window.evaluate('0');
  },
});

const show = (address: string) => `Promise.all(Array.from({ length: ${PICTURES} }, (_, index) => {
  const image = new Image();
  image.src = ${address};
  return image.decode();
}))`;
await window.evaluate(
  `bookApi.invoke('echo', new Uint8Array(0)).then(() => { globalThis.bytes = Uint8Array.fromBase64('${picture.toString('base64')}') })`,
);
await compare(`${PICTURES} pictures of ${Math.round(picture.length / 1024)} KB served and shown / shown from memory`, {
  ours: () => window.evaluate(show("'picture://x/' + index + '-' + Math.random()")),
  bare: () => window.evaluate(show("URL.createObjectURL(new Blob([bytes], { type: 'image/jpeg' }))")),
});

await shell.quit();
await rm(profile, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
