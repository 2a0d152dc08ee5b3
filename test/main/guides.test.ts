import assert from 'node:assert/strict';
import { test } from 'node:test';
import { AGENTS_TEXT } from '../../src/main/agentGuide.ts';
import { cleanNotes } from '../../src/main/library/sideFiles/notes.ts';

import { type UnkeptKind, unkeptMarkdown } from '../../src/shared/book/markdown/index.ts';
import { normalizeRecord } from '../../src/shared/book/record.ts';
import { cleanSources } from '../../src/shared/book/references/index.ts';
import { IDS_MADE_UP } from '../../src/shared/book/types.ts';
import { validateEntry } from '../../src/shared/characters/validate.ts';
import { openSubject } from '../window/editor/page.ts';

declare const subject: typeof import('../window/editor/subject.ts');

/** The examples of a section of the guide, by its number. */
function examples(section: number): string[] {
  const text = AGENTS_TEXT.split(/^## (?=\d+\. )/m).find((part) => part.startsWith(`${section}. `))!;
  return [...text.matchAll(/^```\w+\n([\s\S]*?)^```$/gm)].map(([, example]) => example!);
}

test('an agent that writes chapters as the guide shows finds them unchanged after a save', async () => {
  const chapter = examples(3).find((example) => example.includes('\\newpage'))!;
  const notes = examples(12)[0]!;
  await using page = await openSubject();
  const saved = await page.evaluate(
    (texts) => texts.map((text) => subject.docToMarkdown(subject.markdownToDoc(text))),
    [chapter, notes],
  );
  assert.deepEqual(saved, [chapter, notes]);
});

test('what the guide says the editor cannot keep, the editor says too', () => {
  const texts: Record<UnkeptKind, string> = {
    link: '[text](address)',
    linkDefinition: '[name]: address',
    footnote: '[^1]: Without a marker.',
    table: 'a | b\n--|--\n1 | 2',
    image: 'A ![picture](images/a.png) in a sentence',
    pictureTitle: '![A picture](images/a.png "Its title")',
    codeBlock: '```\ncode\n```',
    frontMatter: '---\ntitle: One\nauthor: Ada\n---',
    deepHeading: '#### Small',
    headingInList: '- ## Heading',
    emptyHeading: '##',
  };
  for (const [kind, text] of Object.entries(texts)) assert.equal(unkeptMarkdown(text)[0]?.kind, kind);
});

test('the guide’s records are read as they stand', () => {
  const record = JSON.parse(examples(4)[0]!);
  const m = normalizeRecord(record, { folder: 'x', now: '', sha1: String });
  assert.deepEqual([m.front, m.body, m.back, m[IDS_MADE_UP]], [record.front, record.body, record.back, undefined]);

  const [comments] = Object.values(JSON.parse(examples(6)[0]!));
  assert.deepEqual(cleanNotes(comments), comments);

  const sources = JSON.parse(examples(12)[1]!);
  assert.deepEqual(cleanSources(sources), sources);

  const entry = validateEntry(examples(11)[0]!, { id: 'ada-brenmoor', books: [record.title], strict: true });
  assert.deepEqual([entry.errors, entry.warnings], [[], []]);
});
