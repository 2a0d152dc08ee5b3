import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Manifest } from '../../../src/shared/book/types.ts';
import type { IpcReply } from '../../../src/shared/channels/index.ts';
import { newProgram } from '../program.ts';

const dataOf = <Data>(reply: IpcReply<Data>): Data => {
  assert.ok(reply.ok, JSON.stringify(reply));
  return reply.data as Data;
};

test('the next control number is known before an export, and the file’s name with it', async (t) => {
  const program = await newProgram(t);
  const { id } = dataOf(await program.ask('book:create', { title: 'Night / Harbour', author: 'A. Writer' }));
  const preview = async (changes: Partial<Manifest>) => {
    dataOf(await program.ask('book:updateMeta', id, changes as never));
    return dataOf(await program.ask('export:preview', id));
  };
  const counted = await preview({ pcnMode: 'increment', pcnNext: 7, pcnPad: 3, pcnPrefix: 'NH-' });
  assert.partialDeepStrictEqual(counted, { pcn: 'NH-007', pcnReused: false, pcnMode: 'increment', series: '' });
  assert.equal(counted.names.pdf, 'Night Harbour-NH-007.pdf');
  assert.equal((await preview({ pcnEnabled: false })).names.txt, 'Night Harbour.txt');
  assert.equal(counted.fonts.filter(({ bundled, available }) => bundled && available).length, 4);
});
