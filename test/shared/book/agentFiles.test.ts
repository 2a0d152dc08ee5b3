import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isAgentInstructionFile, notAChapterFile } from '../../../src/shared/book/agentFiles.ts';

test('what agents and editors leave behind is no chapter', () => {
  const names = ['README.md', 'Claude.local.md', '.hidden.md', '_plan.md', '~scratch.md', 'a.bak.md', 'Ending.OLD.md'];
  assert.deepEqual(
    names.filter((name) => !notAChapterFile(name)),
    [],
  );
  assert.deepEqual(['chapter-3.md', 'backup.md', 'my-agents.md'].filter(notAChapterFile), []);
  assert.deepEqual(['GEMINI.md', 'agents.txt', 'my-agents.md'].filter(isAgentInstructionFile), ['GEMINI.md']);
});
