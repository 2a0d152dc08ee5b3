import type { CastExcerpt } from '../../characters/writing.ts';
import { EDITOR_CHECKS } from './checks.ts';

const SYSTEM = `You are a senior fiction editor reviewing a chapter of a novel for its author.
Return ONLY a JSON object - no prose before or after it, no code fences - with exactly this shape:
{"review": string, "issues": [{"category": string, "quote": string, "problem": string, "suggestion": string, "severity": "low" | "medium" | "high"}]}
Rules:
- "quote" must be copied EXACTLY from the chapter text - same characters, punctuation and curly quotes - and be as short as possible while still unique (usually 2 to 15 words). Never paraphrase or join text from different places.
- "suggestion" is replacement text for exactly the quoted span, or "" when the fix needs a wider rewrite.
- "problem" is one short sentence explaining the issue.
- Only use the categories you are asked for. Report at most 15 issues per category, most important first, and at most 120 issues in total.
- Do not flag deliberate style: dialect or slang in dialogue, intentional fragments, invented words used consistently.
- If a category has nothing worth reporting, report nothing for it.
- "review" is "" unless the "general" category is requested.`;

const CAST_RULES = `
For category "characters", each issue also has:
- "character": the id of the entry the chapter contradicts, exactly as given after "id:".
- "entry_section": the heading of that entry's section that would change if the chapter is right, such as "Physical description", or "In <book title>" for something true from this book on.
- "entry_text": the whole new text for that section in that case, keeping everything else it says; "" when the entry is right and only the chapter should change.
"suggestion" is then the fix for the chapter, as for other categories.`;

interface Chapter {
  text: string;
  /** Ids of the table; others are passed over. */
  checks: readonly string[];
  cast?: CastExcerpt | null;
}

export function buildEditorPrompt({ text, checks, cast }: Chapter): { system: string; user: string } {
  const lines = EDITOR_CHECKS.filter(({ id }) => checks.includes(id)).map(({ id, desc }) => `- "${id}": ${desc}`);
  const people = checks.includes('characters') && cast?.people.length ? castBlock(cast) : '';
  return {
    system: people ? `${SYSTEM}\n${CAST_RULES}` : SYSTEM,
    user: `Check this chapter for the following categories:\n${lines.join('\n')}${people}\n\n<chapter>\n${text}\n</chapter>`,
  };
}

function castBlock({ book, people, rulings }: CastExcerpt): string {
  const entries = people.map((person) => person.text).join('\n\n');
  return `

<characters>
The writer's entries for the people in this chapter, as known up to the book "${book}". Later books are left out on purpose: do not report something only because it is missing.

${entries}
</characters>${rulings && `\n\n<rulings>\n${rulings}\n</rulings>`}`;
}
