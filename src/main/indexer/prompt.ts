import { CROSS_REF_DESC, INDEX_CATEGORIES } from '../../shared/book/pdfOptions/index.ts';

const SHAPE =
  '{"entries": [{"heading": string, "sub": string, "category": string, "find": [string], "aliases": [string], "seeAlso": [string]}]}';

/** What a model is told before it gets a part of a book. */
export function systemPrompt(categories: Record<string, boolean>, crossRefs: boolean, isNovel: boolean): string {
  const wanted = INDEX_CATEGORIES.filter(({ id }) => categories[id] !== false);
  const references = crossRefs
    ? `"aliases" are other names, or other written forms, that a reader might look up instead; they become "see" references. "seeAlso" are headings of closely related entries. ${CROSS_REF_DESC}`
    : '"aliases" and "seeAlso" are always empty lists: cross-references are turned off.';
  return `You are a professional book indexer who prepares the index of a ${isNovel ? 'novel' : 'book'}. You get one part of it, and propose the entries for that part only.

Return only a JSON object, without any text around it and without code fences, in exactly this shape:
${SHAPE}

Include these categories, and use their ids in "category":
${wanted.map(({ id, label, desc }) => `- "${id}" — ${label}: ${desc}`).join('\n')}

Rules:
- "heading" is the heading exactly as it is to be printed. People go under their surname when they have one ("Vane, Oriel"); characters who are known by one name stay as they are.
- "sub" is an aspect of the heading where the entry needs one, as in "lighthouses" with "keepers of"; otherwise "".
- "find" holds 1 to 6 short phrases that mark the places where the entry is discussed, copied from the text letter for letter, capitals included: the name as it is written, short forms used in dialogue, the key term. Every phrase must stand in this part word for word.
- ${references}
- Index only what a reader would plausibly look up. Skip passing mentions and generic words.
- At most 80 entries for this part.`;
}

/** A part of the book as the model gets it. */
export const partPrompt = (text: string, number: number, count: number): string =>
  `<book_part number="${number}" of="${count}">\n${text}\n</book_part>`;
