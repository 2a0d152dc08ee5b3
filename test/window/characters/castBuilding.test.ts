import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import type { CastList, RunEstimate } from '../../../src/shared/characters/answers.ts';
import type { SetScope } from '../../../src/shared/characters/types.ts';
import { CastRun } from '../../../src/window/characters/ai/castRun.ts';
import { ChatRoute, wordsIn } from '../../../src/window/characters/ai/chatRoute.ts';
import { leftOutText } from '../../../src/window/characters/ai/runTexts.ts';

const SCOPE: SetScope = { kind: 'series', id: 'tides' };
const OTHER: SetScope = { kind: 'book', id: 'tides' };

interface Question {
  channel: string;
  args: unknown[];
  answer: (value: unknown) => void;
  fail: (error: Error) => void;
}

/** A main process that answers when the test says so. */
function mainProcess() {
  const questions: Question[] = [];
  const request = (channel: string, ...args: unknown[]) =>
    new Promise((answer, fail) => questions.push({ channel, args, answer, fail }));
  const told: string[] = [];
  const showError = (error: unknown) => void told.push((error as Error).message);
  return { request: request as never, questions, told, showError };
}

test('a run is shown as it is, whatever the order in which answers and events come', async () => {
  const { questions, told, ...tools } = mainProcess();
  const run = new CastRun(SCOPE, ['one', 'two'], { ...tools, dialogs: { confirm: async () => true } });
  const estimate = (more: Partial<RunEstimate>) => ({ chapters: 9, left: 9, running: null, busy: false, ...more });
  const reading = { phase: 'read', total: 9, label: 'One: Chapter 1' } as const;

  void run.ask();
  run.tickBook('two', false);
  assert.deepEqual(questions[1]!.args, [SCOPE, { bookIds: ['one'] }]);
  questions[1]!.answer(estimate({ chapters: 4, busy: true }));
  questions[0]!.answer(estimate({ running: { ...reading, done: 0 } }));
  await turn();
  assert.deepEqual(run.getView().estimate, estimate({ chapters: 4, busy: true }));
  assert.equal(run.getView().progress, undefined);

  run.hear({ scope: OTHER, ...reading, done: 3 });
  assert.equal(questions.length, 2);
  run.hear({ scope: OTHER, ...reading, phase: 'done', done: 9 });
  questions[2]!.answer(estimate({}));
  await turn();
  assert.equal(run.getView().progress, undefined, 'that was the run of another set');

  void run.start({ provider: 'openai', model: 'm' });
  assert.equal(run.getView().progress?.phase, 'read');
  questions[3]!.fail(new Error('AI is off.'));
  await turn();
  assert.deepEqual([run.getView().progress, told], [undefined, ['AI is off.']]);
});

test('chapters that were not read, and people whose entries were refused, are named apart', () => {
  const skipped = ['One: Chapter 1', 'Ann'].map((label) => ({ label, reason: 'No.' }));
  const done = { phase: 'done', done: 9, total: 9, label: '', skipped } as const;
  assert.equal(leftOutText({ ...done, refused: 1 }), 'Not read: One: Chapter 1 (No.). Not written: Ann (No.).');
  assert.equal(leftOutText({ ...done, refused: 2 }), 'Not written: One: Chapter 1 (No.); Ann (No.).');
});

test('a button that has just changed from Start to Stop, or back, is not pressed by the second half of a double press', async (t) => {
  let now = 1000;
  t.mock.method(performance, 'now', () => now);
  const { questions, ...tools } = mainProcess();
  const run = new CastRun(SCOPE, ['one'], { ...tools, dialogs: { confirm: async () => true } });
  const asked = () => questions.splice(0).map(({ channel }) => channel);
  const service = { provider: 'openai', model: 'm' };

  void run.start(service);
  void run.stop();
  assert.deepEqual(asked(), ['characters:runStart']);
  now += 5000;
  void run.stop();
  assert.deepEqual(asked(), ['characters:runStop']);

  run.hear({ scope: SCOPE, phase: 'error', done: 1, total: 9, label: '', message: 'The key is refused.' });
  void run.start(service); // meant as Stop
  assert.deepEqual(asked(), ['characters:runEstimate']);
  now += 5000;
  void run.start(service);
  assert.deepEqual(asked(), ['characters:runStart']);
});

test('a prompt is only copied beside the file that it names', async () => {
  const { questions, ...tools } = mainProcess();
  const copied: string[] = [];
  const book = (id: string, present: boolean) => ({ id, title: id, present, number: '' });
  const cast = { scope: SCOPE, books: [book('far', false), book('one', true), book('two', true)], characters: [] };
  const route = new ChatRoute(cast as unknown as CastList, {
    ...tools,
    copyText: async (text) => void copied.push(text),
  });
  const chapters = [4, 5, 6].map((words, at) => ({ id: `c${at}`, heading: `Chapter ${at + 1}`, words }));
  void route.load();
  route.choose({ bookId: 'two' });
  questions[1]!.answer(chapters);
  questions[0]!.answer([]);
  await turn();
  assert.equal(wordsIn(route.getView()), 15);
  route.choose({ from: 'c1' });
  assert.equal(wordsIn(route.getView()), 11);
  route.choose({ to: 'c0' });
  assert.equal(wordsIn(route.getView()), 0);

  route.choose({ to: '' });
  void route.save();
  assert.deepEqual(questions[2]!.args, [SCOPE, { job: 'generate', bookId: 'two', from: 'c1' }]);
  route.choose({ from: '' });
  questions[2]!.answer({ file: '/a.txt', prompt: 'from chapter 2' });
  await turn();
  await route.copyPrompt();
  void route.save();
  questions[3]!.answer({ file: '/b.txt', prompt: 'all' });
  await turn();
  await route.copyPrompt();
  assert.deepEqual(copied, ['all']);
});
