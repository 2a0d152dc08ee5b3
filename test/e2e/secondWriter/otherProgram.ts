import type { Chance } from '../evening/chance.ts';

const WORDS = ['the', 'gull', 'and', 'a', 'lamp', 'over', 'old', 'water', 'she', 'saw', 'no', 'light'];

/** A sentence of common words under a name that no other has. */
export const sentence = (chance: Chance, name: string): string =>
  [name, ...Array.from({ length: 3 + chance.below(8) }, () => chance.oneOf(WORDS))].join(' ').concat('.');

/** What no body text begins with: the header of an entry, and headings. */
const FIXED = /^(?:---|#)/;

/**
 * Another program's changes to a text: words, sentences and paragraphs, but none of those that `isTheirs` says are in the
 * writer's hands. One new sentence is always among them, and has the given name.
 */
export function rewrite(text: string, name: string, chance: Chance, isTheirs: (sentence: string) => boolean): string {
  let blocks = text.trimEnd().split('\n\n');
  const placeOf = (accept: (block: string) => boolean): number | undefined => {
    const places = [...blocks.keys()].filter((at) => !FIXED.test(blocks[at]!) && accept(blocks[at]!));
    return places.length ? chance.oneOf(places) : undefined;
  };
  /** Exchanges the sentences of one paragraph for others. */
  const change = (edit: (sentences: string[]) => string[], accept: (block: string) => boolean = () => true) => {
    const at = placeOf(accept);
    if (at !== undefined) blocks[at] = edit(blocks[at]!.split(/(?<=\.) /)).join(' ');
  };
  /** Exchanges one of a sentence's own words. */
  const reword = (edit: (word: string) => string) =>
    change((sentences) => {
      const at = chance.below(sentences.length);
      const words = sentences[at]!.split(' ');
      const ours = [...words.keys()].filter((word) => WORDS.includes(words[word]!));
      if (ours.length) {
        const word = chance.oneOf(ours);
        words[word] = edit(words[word]!);
      }
      return sentences.with(at, words.join(' '));
    });

  const deeds = {
    exchangeWord: () => reword(() => chance.oneOf(WORDS)),
    addWord: () => reword((word) => `${word} ${chance.oneOf(WORDS)}`),
    stressWord: () => reword((word) => `*${word}*`),
    dropSentence: () =>
      change((sentences) => {
        const ours = sentences.filter((one) => !isTheirs(one));
        const gone = sentences.length > 1 && ours.length ? chance.oneOf(ours) : undefined;
        return sentences.filter((one) => one !== gone);
      }),
    dropParagraph: () => {
      const at = placeOf((block) => !isTheirs(block));
      if (at !== undefined && blocks.length > 12) blocks = blocks.toSpliced(at, 1);
    },
    divideParagraph: () => change((sentences) => [sentences.join(' ').replace('. ', '.\n\n')]),
    exchangeParagraphs: () => {
      const at = placeOf(() => true);
      const [one, next] = at === undefined ? [] : blocks.slice(at, at + 2);
      if (one && next && !FIXED.test(next)) blocks = blocks.toSpliced(at!, 2, next, one);
    },
    joinParagraphs: () => {
      const at = placeOf((block) => block.endsWith('.'));
      const next = at === undefined ? undefined : blocks[at + 1];
      if (next && !FIXED.test(next)) blocks = blocks.toSpliced(at!, 2, `${blocks[at!]} ${next}`);
    },
  };
  for (let count = chance.below(4); count > 0; count--) {
    deeds[chance.oneOf(Object.keys(deeds) as (keyof typeof deeds)[])]();
    blocks = blocks.join('\n\n').split('\n\n');
  }
  const added = sentence(chance, name);
  if (chance.of(0.4)) blocks = blocks.toSpliced((placeOf(() => true) ?? 0) + chance.below(2), 0, added);
  else change((sentences) => sentences.toSpliced(chance.below(sentences.length + 1), 0, added));
  return `${blocks.join('\n\n')}\n`;
}
