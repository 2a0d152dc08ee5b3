import { CORE_SECTIONS, NOT_ESTABLISHED, PROFILES, serializeEntry } from '../entry.ts';
import type { HeaderValue, ProfileId } from '../types.ts';
import { blocks, citation, isSeries, numbered, type PromptContext, titlesOf } from './context.ts';

const PROFILE_TEXT: Record<ProfileId, { example: string; help: string }> = {
  mbti: { example: 'ESTJ', help: "the four-letter Myers-Briggs type that the person's words and choices fit best" },
  enneagram: {
    example: '8w7 sp/sx',
    help: 'the Enneagram type with its wing, and the instinctual stacking if the text shows it',
  },
  strengths: {
    example: 'Command, Responsibility, Focus, Competition, Self-Assurance',
    help: 'the five CliftonStrengths themes the person shows most, on one line, separated by commas',
  },
};

const RELATION = '- **Tobias Fenn** (tobias-fenn): her brother, who keeps the ferry';

const SECTION_HELP: Record<string, string> = {
  'Physical description':
    'how the person looks, as the text describes them: age, build, face, hair, eyes, marks, clothes',
  'Portrait likeness':
    'one to three sentences for a portrait artist: the lasting look (age, build, face, hair, eyes, skin, marks, usual clothes); no actions, no other people, no setting',
  'Primary role': 'what the person is and does in the story',
  'Core motivation': 'what they want, and why, as the text shows it',
  Background: 'their history before and outside the story',
  Quirks: 'habits, gestures, things only they do',
  'Dialogue style': 'how they speak, with one or two short quotes',
  Relationships: `one line per person who matters to them, with that person's id: \`${RELATION}\``,
};

/** The four rules that every instruction carries. */
export function rulesText(ctx: PromptContext): string {
  const unnumbered = isSeries(ctx) ? "its title, together with its book's title" : 'its title';
  return numbered([
    '**The manuscript wins.** The chapters are the only source. Take nothing from what is usual in the genre, from other books or from guessing.',
    `**Nothing is invented.** Where the chapters leave something open, write \`${NOT_ESTABLISHED}\`. Never drop a section, and never fill one by guessing.`,
    `**Facts say where they come from:** put the chapter behind every fact that matters for consistency, like this: ${citation(ctx, 3)}. Cite a chapter without a number by ${unnumbered}.`,
    isSeries(ctx)
      ? '**Later books go in their own section.** The core sections hold the person as the first book they appear in shows them. Whatever a later book adds or changes belongs in that book\'s "## In <title>" section, never in the core sections.'
      : '**Changes go in the book\'s section.** The core sections hold the person as the story first shows them. Later changes, and what happens to them, belong in the "## In <title>" section.',
  ]);
}

/** For whom the format is written: an agent in the folder, a chat AI that gives back a zip, or one request for one entry. */
export interface Flavour {
  web?: boolean;
  api?: boolean;
}

/** What an entry is, as an AI is told. */
export function formatText(ctx: PromptContext, { web = false, api = false }: Flavour = {}): string {
  const place = api
    ? 'Each person has one entry in Markdown.'
    : `Each person has one Markdown file in UTF-8, named \`<id>.md\`, in ${web ? '`characters/` in the zip' : `"${ctx.folder}/characters/"`}.`;
  const id = [
    api && 'You are given the id: use it unchanged.',
    "An id is the person's name in lower case, words joined by single hyphens, letters and digits only: `marit-fenn`, or `the-dock-boy` for someone without a name. A second person with the same name gets `-2` at the end. A name that would give `readme`, `agents`, `claude` or `gemini` gets `-character` at the end: `claude-character`.",
    !web && !api && 'The id of a file that exists never changes, not even when the person is renamed.',
  ];
  return blocks(
    '## The entry format',
    place,
    id.filter(Boolean).join(' '),
    `**The header** stands between two lines of \`---\`:\n\n${headerHelp(ctx).join('\n')}`,
    `**The sections**, each under a \`## \` heading that is spelled exactly as here, in this order, none of them empty:\n\n${sectionHelp(ctx).join('\n')}`,
    `A section with nothing to say reads \`${NOT_ESTABLISHED}\`. Inside a section you can use paragraphs, "- " lists, *italic*, **bold** and "### " subheadings, but no tables, links or HTML. Sections of your own can follow the book sections.`,
    `**An example** (an invented person, to show the layout):\n\n\`\`\`markdown\n${exampleEntry(ctx).trimEnd()}\n\`\`\``,
  );
}

const profilesOn = ({ profiles }: PromptContext) => PROFILES.filter(({ id }) => profiles[id]);

const headerHelp = (ctx: PromptContext): string[] => [
  '- `id`: the file name without ".md".',
  '- `name`: the fullest name that the text gives.',
  '- `aliases`: every other name that the text uses for the person (a nickname, a title, a bare surname), as a list: `[<name>, <name>]`, or `[]` for none.',
  '- `importance`: `principal` for a point-of-view character or one the story hinges on, `supporting` for one who comes back and matters to the plot, `minor` for all others.',
  '- `group`: optional; any short text that groups the cast: a family, a crew, a place.',
  '- `unnamed: true`: only for someone whom the text never names. The id then comes from how the text refers to them.',
  "- `nomatch`: optional and the writer's alone (aliases that are also ordinary words, so that Marrowleaf does not look for them in the chapters). Leave it as it is.",
  "- `portrait-style`: optional and the writer's alone (the style of this person's portrait). Leave it as it is.",
  ...profilesOn(ctx).map(
    ({ id }) =>
      `- \`${id}\`: ${PROFILE_TEXT[id].help}. Judge by what the person says and does on the page; write \`${NOT_ESTABLISHED}\` when the text gives too little to judge.`,
  ),
];

const sectionHelp = (ctx: PromptContext): string[] => [
  ...CORE_SECTIONS.map((section) => `- \`## ${section}\`: ${SECTION_HELP[section]}.`),
  '- `## Secrets`: optional; what the person hides from the others. Marrowleaf never shows it in hover cards.',
  `- \`## In <title>\`: what happens to the person in that book and what it adds or changes; one for each book the person appears in, in reading order. The title is written exactly as in this list: ${titlesOf(
    ctx,
  )
    .map((title) => `*${title}*`)
    .join(', ')}.`,
  "- `## Notes`: optional and last; the writer's own notes. Leave them as they are and never write any.",
];

/** A whole entry of an invented person. */
function exampleEntry(ctx: PromptContext): string {
  const header = new Map<string, HeaderValue>([
    ['id', 'marit-fenn'],
    ['name', 'Marit Fenn'],
    ['aliases', ['Mar', 'the harbour master']],
    ['importance', 'principal'],
    ['group', 'The harbour'],
    ...profilesOn(ctx).map(({ id }): [string, string] => [id, PROFILE_TEXT[id].example]),
  ]);
  const bodies: Record<string, string> = {
    'Physical description': `A broad woman of about fifty with cropped grey hair ${citation(ctx, 1)}. Two fingers of her left hand are missing ${citation(ctx, 4)}.`,
    'Portrait likeness':
      'A broad-shouldered woman of about fifty with a weathered face, cropped grey hair and pale eyes, in a dark blue oilskin coat.',
    'Primary role': 'The harbour master, who decides which boats may leave.',
    'Core motivation': `She wants to keep the harbour open through the winter, as she promised her father ${citation(ctx, 2)}.`,
    Background: NOT_ESTABLISHED,
    Quirks: 'She counts the boats under her breath whenever she passes the quay.',
    'Dialogue style': 'Short sentences, hardly ever a question. "Tide\'s at six. Be there."',
    Relationships: `${RELATION} ${citation(ctx, 2)}`,
  };
  const sections = [
    ...CORE_SECTIONS.map((heading) => ({ heading, body: bodies[heading]! })),
    { heading: 'Secrets', body: `She forged the cargo list herself ${citation(ctx, 5)}.` },
    {
      heading: `In ${titlesOf(ctx)[0] ?? ctx.name}`,
      body: `- She closes the harbour against the council's order ${citation(ctx, 6)}.\n- She loses her post ${citation(ctx, 9)}.`,
    },
  ];
  return serializeEntry({ header, sections });
}

/** The two notes pages that an AI may add to. */
export function notesHelp(ctx: PromptContext, { web = false } = {}): string {
  const book = ctx.books[0]?.title ?? ctx.name;
  return blocks(
    `Two notes pages collect what turns up while you read. They are files in ${web ? '`notes/` in the zip' : '`notes/`, next to `characters/`'}:`,
    `- "notes/pov.md": one line per chapter with the person from whose point of view it is told, in the form "- Ch. 3: Marit Fenn", under the heading "## ${book}" (the book's title).\n- "notes/open-questions.md": one line for each contradiction or unclear point, with the chapters it is about.`,
    web
      ? 'Give back only the new lines.'
      : 'Only add to these pages: change and remove nothing that is there. Never write to "notes/rulings.md", which holds the writer\'s own rulings.',
  );
}
