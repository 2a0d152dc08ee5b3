import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { buildEditorPrompt } from '../../../src/main/ai/editor/prompt.ts';
import { parseEditorJson } from '../../../src/main/ai/editor/reply.ts';
import { editorReview } from '../../../src/main/ai/editor/review.ts';
import { AiServices, keyOf } from '../../ai/services.ts';

const services = await AiServices.start();
process.env.TALLOWMARK_DOCUMENTS = '/nowhere';
process.env.MARROWLEAF_AI_HOSTS = services.hosts;
after(() => services[Symbol.asyncDispose]());

const issue = (quote: string, more: object = {}) => ({ category: 'spelling', quote, problem: 'A slip.', ...more });
const cast = {
  book: 'Tide',
  people: [{ id: 'ana', name: 'Ana', text: '## Ana\nid: ana\nHer eyes are grey.' }],
  rulings: 'Ana never swears.',
};

const review = (checks: string[], reply: unknown, withCast = false) => {
  services.say = () => ({ content: typeof reply === 'string' ? reply : JSON.stringify(reply) });
  const call = { apiKey: keyOf('openai'), model: 'gpt-5.4', text: 'Ana looked up.', checks };
  return editorReview('openai', { ...call, cast: withCast ? cast : null });
};

test('of a reply that broke off, everything whole counts', () => {
  const issues = ['one', 'a } brace', 'a \\" quote', 'four', 'five'].map((quote) => issue(quote));
  const whole = JSON.stringify({ review: 'Strong “voice”.\nGo on.', issues });
  assert.deepEqual(parseEditorJson(`\`\`\`json\n${whole}\n\`\`\``), { review: 'Strong “voice”.\nGo on.', issues });
  assert.deepEqual(parseEditorJson(whole.slice(0, -20)), {
    review: 'Strong “voice”.\nGo on.',
    issues: issues.slice(0, 4),
    truncated: true,
  });
  assert.equal(parseEditorJson(whole.slice(0, 15)), null);
});

test('findings are taken in the asked categories only, and made sound', async () => {
  const answer = await review(['spelling'], {
    review: 7,
    issues: [
      issue('Ana', { severity: 'fatal' }),
      issue(' '),
      null,
      issue('up', { category: 'general' }),
      issue('look'),
    ],
  });
  assert.ok(answer.ok);
  assert.deepEqual([answer.review, answer.truncated, answer.model], ['', false, 'gpt-5.4']);
  assert.deepEqual(
    answer.issues.map(({ id, quote, severity, suggestion }) => [id, quote, severity, suggestion]),
    [
      ['i0', 'Ana', 'medium', ''],
      ['i1', 'look', 'medium', ''],
    ],
  );
});

test('consistency findings name a person that there is, and a section only if it is whole', async () => {
  const found = (character: string, entry_section: unknown, entry_text: unknown) =>
    issue('Ana', { category: 'characters', character, entry_section, entry_text });
  const issues = [found('ana', '## Looks', ' Blue eyes. '), found('ana', 'Looks', ''), found('bea', 'Looks', 'Tall.')];
  const answer = await review(['characters'], { issues }, true);
  assert.ok(answer.ok);
  assert.deepEqual(
    answer.issues.map(({ character, entrySection, entryText }) => [character, entrySection, entryText]),
    [
      ['ana', 'Looks', 'Blue eyes.'],
      ['ana', undefined, undefined],
      [undefined, undefined, undefined],
    ],
  );
});

test('without anybody named in the text, characters are not checked', async () => {
  const refused = await review(['characters'], {});
  assert.match(refused.ok ? '' : refused.error.message, /^No one from the character list/);
  assert.ok((await review(['characters', 'spelling'], { issues: [] })).ok);
  assert.doesNotMatch(JSON.stringify(services.requests.at(-1)?.body), /contradicts/);
});

test('the cast stands between the checks and the chapter', () => {
  const { system, user } = buildEditorPrompt({ text: 'Ana looked up.', checks: ['characters', 'spelling'], cast });
  assert.match(system, /requested\.\n\nFor category "characters", each issue also has:/);
  assert.match(
    user,
    /^Check this chapter for the following categories:\n- "spelling": .*\n- "characters": .*\n\n<characters>\n.* the book "Tide"\. .*\n\n## Ana\nid: ana\nHer eyes are grey\.\n<\/characters>\n\n<rulings>\nAna never swears\.\n<\/rulings>\n\n<chapter>\nAna looked up\.\n<\/chapter>$/,
  );
});
