import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { cleanOutput } from '../../../src/main/ai/cleanOutput.ts';
import { buildRephrasePrompt, rephrase } from '../../../src/main/ai/rephrase.ts';
import { AiServices, keyOf } from '../../ai/services.ts';

const services = await AiServices.start();
process.env.TALLOWMARK_DOCUMENTS = '/nowhere';
process.env.MARROWLEAF_AI_HOSTS = services.hosts;
after(() => services[Symbol.asyncDispose]());

test('only the new passage is left of a reply', () => {
  const cases: [reply: string, original: string, text: string][] = [
    ['Here is the rewritten passage:\n\nIt rained.', 'Rain fell.', 'It rained.'],
    ['Sure! A revised version, tenser\nIt rained.', 'Rain fell.', 'It rained.'],
    ['Here is where it rained.\nAnd here it did not.', 'Rain fell.', 'Here is where it rained.\nAnd here it did not.'],
    ['Here’s the text she wrote:\nCome.', "Here's the note:\nCome.", 'Here’s the text she wrote:\nCome.'],
    ['```markdown\nIt *rained*.\n```', 'Rain fell.', 'It *rained*.'],
    ['<passage>\nIt rained.\n</passage>', 'Rain fell.', 'It rained.'],
    ['“It rained.”', 'Rain fell.', 'It rained.'],
    ['“It rained.”', '“Rain,” she said.', '“It rained.”'],
    ['“Go,” he said. “Now.”', 'He told her to go.', '“Go,” he said. “Now.”'],
    ['"Go," he said. "Now."', 'He told her to go.', '"Go," he said. "Now."'],
    ['“He had said “go” and meant it.”', 'He told her to go.', 'He had said “go” and meant it.'],
  ];
  for (const [reply, original, text] of cases) assert.equal(cleanOutput(reply, original), text, reply);
});

test('a model gets the passage with its context, and a tone that there is', () => {
  const { user } = buildRephrasePrompt({
    text: ' The sea.\n\nThe sky.',
    tone: 'none',
    before: ' ',
    after: ' And us. ',
  });
  assert.equal(
    user,
    `Requested tone: Match existing — Match the tone, voice and style of the passage and its surrounding text exactly; only improve the wording.

<passage>
 The sea.

The sky.
</passage>

<context_after>
And us.
</context_after>

Rewrite only the text inside <passage>.`,
  );
});

test('half a passage is never offered for the whole', async () => {
  const passage = { apiKey: keyOf('google'), model: '', text: 'Rain fell.', tone: 'match' };
  services.say = () => ({ content: 'It rained.' });
  assert.deepEqual(await rephrase('google', passage), { ok: true, text: 'It rained.', model: 'gemini-3.5-flash-lite' });
  services.say = () => ({ content: 'It rai', cut: true });
  const cut = await rephrase('google', passage);
  assert.match(cut.ok ? '' : cut.error.message, /Select less text/);
});
