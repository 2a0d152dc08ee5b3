import { spellDictionary } from '../src/main/dictionaries.ts';
import { makeChecker, misspelledIn, type SpellEngine } from '../src/shared/book/spelling/index.ts';
import { spellEngine } from '../src/window/editor/spelling/jobs.ts';
import { novel } from '../test/fixtures/novel.ts';
import { compare } from './compare.ts';

const texts = Object.values(novel().paragraphs).flat();
const { aff, dic } = await spellDictionary('en-US');
const engine: SpellEngine = spellEngine(aff, dic);
const WORD = /[\p{L}\p{M}\p{Nd}]+(?:['’][\p{L}\p{M}\p{Nd}]+)*/gu;

await compare(
  "a novel's misspellings, after a change of the book's choices / the bare expression that finds its words",
  {
    ours() {
      const checker = makeChecker(engine, { dictionary: ['Queequeg'] });
      for (const text of texts) misspelledIn(checker, text, 'a');
    },
    bare() {
      for (const text of texts) for (const _ of text.matchAll(WORD));
    },
  },
);
