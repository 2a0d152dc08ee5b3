import assert from 'node:assert/strict';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { test } from 'node:test';
import packageJson from '../../../package.json' with { type: 'json' };
import { releaseNotes } from '../../../src/main/app/releaseNotes.ts';
import { linkParts } from '../../../src/shared/links.ts';
import { notesBetween, notesHtml, RELEASE_NOTES } from '../../../src/shared/releaseNotes/index.ts';
import { verGt } from '../../../src/shared/versions.ts';

test('the notes begin with this version and go back without a gap in their order', () => {
  assert.equal(RELEASE_NOTES[0]!.version, packageJson.version);
  for (const [at, { version }] of RELEASE_NOTES.entries())
    if (at > 0) assert.ok(verGt(RELEASE_NOTES[at - 1]!.version, version), version);
  const versions = (from: string, to: string) => notesBetween(from, to).map(({ version }) => version);
  assert.deepEqual(versions('1.13.0', '1.14.2'), ['1.14.2', '1.14.1', '1.14.0']);
  assert.deepEqual(versions('', '1.14.2'), ['1.14.2']);
  assert.deepEqual(versions('1.14.2', '1.14.2'), []);
});

test('the page of the notes says what they say, whatever that is', () => {
  const page = notesHtml([{ version: '2.0.0', title: 'Cut & <b>', date: 'May 1', items: ['"a" < b'] }], {
    url: 'https://x.example',
  });
  assert.match(
    page,
    /<section id="v2.0.0">\n<h2>Marrowleaf 2.0.0 <small>May 1<\/small><\/h2>\n<p><em>Cut &amp; &lt;b&gt;<\/em>/,
  );
  assert.match(page, /<li>&quot;a&quot; &lt; b<\/li>/);
  assert.match(page, /<a href="https:\/\/x.example">x.example<\/a>/);
});

test('a server tells of all versions, or those of this copy are shown', async (t) => {
  let answer: [status: number, body: string] = [200, ''];
  const server = createServer((_, response) => response.writeHead(answer[0]).end(answer[1])).listen(0, '127.0.0.1');
  await once(server, 'listening');
  t.after(() => server.close());
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const versions = [{ version: '3.0.0', title: 7, items: ['one', '', 3] }, null, { title: 'no version' }];
  answer = [200, JSON.stringify({ versions })];
  const { ok, versions: read } = await releaseNotes(base);
  assert.deepEqual([ok, read], [true, [{ version: '3.0.0', title: '', date: '', items: ['one'] }]]);
  for (const [status, body] of [
    [404, ''],
    [200, '<html>'],
    [200, '{"versions":[]}'],
  ] as const) {
    answer = [status, body];
    const failed = await releaseNotes(base);
    assert.deepEqual([failed.ok, failed.versions.length], [false, RELEASE_NOTES.length], body);
  }
  assert.equal((await releaseNotes('')).message, 'no update address');
});

test('addresses in a text are links, without what ends their sentence', () => {
  const web = (address: string) => ({ text: address, href: address });
  const mail = (address: string) => ({ text: address, href: `mailto:${address}` });
  const cases: [string, ReturnType<typeof linkParts>][] = [
    ['', []],
    ['See http://old.example', ['See http://old.example']],
    ['See https://a.example/b...', ['See ', web('https://a.example/b'), '...']],
    ['(https://a.example), x', ['(', web('https://a.example'), '), x']],
    ['me@a.example · https://a.example', [mail('me@a.example'), ' · ', web('https://a.example')]],
    ['https://me@a.example.', [web('https://me@a.example'), '.']],
  ];
  for (const [text, parts] of cases) assert.deepEqual(linkParts(text), parts, text);
});
