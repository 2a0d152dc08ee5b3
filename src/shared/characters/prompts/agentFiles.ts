import { NOT_ESTABLISHED, PORTRAIT_STYLES, slugFor } from '../entry.ts';
import { FRAMING, STYLE_KEY, STYLE_TEXT, styleFor, styleText } from '../portraits.ts';
import { blocks, isSeries, numbered, PROMPT_FILES, type PromptContext, setNamed, WORK_DIR } from './context.ts';
import { formatText, notesHelp, rulesText } from './format.ts';

const file = (name: keyof typeof PROMPT_FILES) => `"${PROMPT_FILES[name]}"`;

const banner = (ctx: PromptContext): string =>
  `*Marrowleaf wrote this file for ${setNamed(ctx)}, from its current books and settings, and writes it anew whenever they change. Do not edit it: keep instructions of your own in a file of your own.*`;

/** How an agent finds the chapters. */
function readingText(ctx: PromptContext): string {
  const order =
    'The order of the chapters is in the book\'s `book.json`: those under `front`, then those under `body` (the chapters of each `part` in its place), then those under `back`. Only body chapters have numbers; the count starts again at 1 inside a part whose "numbering" is "independent". Front and back chapters go by their titles.';
  const offLimits = 'Do not read `_contents.md`, the copies under `.versions/` and `.deleted/`, or any other file.';
  if (!isSeries(ctx)) return `The manuscript is the book in "${ctx.folder}/". ${order} ${offLimits}`;
  const books = ctx.books.map(
    ({ id, title, folder }) =>
      `*${title}*: ${folder ? `"${folder}/"` : 'not on this computer; skip it and tell the writer'} (book id \`${id}\`)`,
  );
  return blocks(
    `The books of the series, in reading order:\n\n${numbered(books)}`,
    `Read each book in that order. If a book is not in its folder, find it by the \`id\` in its \`book.json\`. ${order} ${offLimits}`,
  );
}

const formatFile = (ctx: PromptContext): string =>
  `${blocks(
    `# Character entries: ${ctx.name}`,
    banner(ctx),
    `The characters of this set are one Markdown file per person in "${ctx.folder}/characters/". Marrowleaf reads each of them, checks it against this format and marks those that do not match. To build or update the cast, follow ${file('generate')} or ${file('update')} in this folder.`,
    '## Rules',
    rulesText(ctx),
    formatText(ctx),
    '## Notes pages',
    notesHelp(ctx),
  )}\n`;

const CHECK =
  'Check each file that you wrote against the format: the header is there; every heading is there, in order and spelled as in the format; no section is empty; "## In <title>" has only titles from the list.';
const REPORT = `Tell the writer what you added (in Marrowleaf, the Characters window, opened with Book menu → Characters, marks files that don't match the format), and ask whether "${WORK_DIR}" may be deleted.`;

const generateFile = (ctx: PromptContext): string =>
  `${blocks(
    `# Build the cast of ${ctx.name}`,
    banner(ctx),
    `Your job is to write the character database of this set: one file per person in "${ctx.folder}/characters/". First read ${file('format')} in this folder, which has the format and the rules, and \`AGENTS.md\` at the root of the bookshelf.`,
    isSeries(ctx) &&
      ctx.books.length > 1 &&
      `A whole series is long to read. Ask the writer whether to begin with the first book; the others can follow later by ${file('update')}.`,
    '## What to read',
    readingText(ctx),
    '## Steps',
    `Leave the files that are already in \`characters/\` as they are: this job only adds people who have no file. Additions to an entry that exists go by ${file('update')}.`,
    numbered([
      `Go through the chapters one at a time, in order. For each, note every person who is present or named, what the chapter shows of them (looks, role, wants, history, habits, speech, ties to others, secrets) and which chapter it is. Write the notes into a folder "${WORK_DIR}" inside "${ctx.folder}/" while you read, rather than keeping them in memory, and never into \`characters/\` or \`notes/\`. Marrowleaf and cloud sync pass over folders whose names start with a dot.`,
      'Settle who is one person under several names. Join names only where the text makes it plain. Otherwise keep the people apart and put a line into "notes/open-questions.md".',
      'Drop people who are only named in passing and never act or speak.',
      "Write each person's file from your notes alone, exactly in the format, in a single write and in UTF-8 (section 3 of `AGENTS.md` at the root of the bookshelf explains this for PowerShell).",
      'Put what you found into "notes/pov.md" and "notes/open-questions.md", as the format file describes.',
      CHECK,
      REPORT,
    ]),
    'This job leaves the chapters, `book.json`, `series.json` and everything else outside `characters/` and `notes/` untouched. It never deletes or renames a file in `characters/`.',
  )}\n`;

/** What an update may change: it adds, and rewrites nothing. */
export function mayChange(ctx: PromptContext, { web = false } = {}): string {
  const section = isSeries(ctx)
    ? 'A "## In <title>" section for the book'
    : 'The "## In <title>" section for the book, if it is missing';
  return blocks(
    'Only add. Rewrite and remove nothing that is there. You may add:',
    [
      web
        ? '- An entry for each person who has none.'
        : `- A file for each person who has none, by steps 1 to 4 of ${file('generate')}.`,
      `- ${section}, placed behind "## Secrets" (or the last core section) and the sections of earlier books.`,
      "- More text at the end of that book's section.",
      `- The text of a section, or of a profile in the header, that reads exactly \`${NOT_ESTABLISHED}\`, when these chapters show it.`,
      '- More names in `aliases`.',
    ].join('\n'),
    'When the chapters change something that a core section says (a new scar, a new allegiance), it goes into the book\'s section, and the core section stays. When the chapters contradict an entry, do not correct the entry: write the contradiction into "notes/open-questions.md".',
  );
}

const updateFile = (ctx: PromptContext): string =>
  `${blocks(
    `# Update the cast of ${ctx.name}`,
    banner(ctx),
    isSeries(ctx)
      ? `Use this when a book joins the series or when more of a book is written. It adds what those chapters show to the entries in "${ctx.folder}/characters/". Ask the writer which book to read, and which chapters if not all of them.`
      : `Use this when more chapters are written. It adds what they show to the entries in "${ctx.folder}/characters/". Ask the writer from which chapter on to read, if not from the first.`,
    `First read ${file('format')} in this folder and \`AGENTS.md\` at the root of the bookshelf.`,
    '## What to read',
    readingText(ctx),
    '## What you may change',
    mayChange(ctx),
    '## Steps',
    numbered([
      `Read the chapters as in step 1 of ${file('generate')}, with your notes in "${WORK_DIR}".`,
      'Match each person to a file by the name and the aliases in its header. When in doubt, ask the writer or put a line into "notes/open-questions.md". Make a new file only for someone who is plainly new.',
      'Read a file again right before you change it, change it in place with small exact edits, and read it once more afterwards.',
      'Add the new lines to "notes/pov.md" and "notes/open-questions.md".',
      CHECK,
      REPORT,
    ]),
  )}\n`;

function portraitFile(ctx: PromptContext): string {
  const style = styleFor(ctx.portraitStyle);
  const named = style.preset === 'custom' ? ", the writer's own" : ` \`${style.preset}\``;
  const styles = PORTRAIT_STYLES.flatMap(({ id, label }) =>
    STYLE_TEXT[id] ? [`- \`${id}\` (${label}): ${STYLE_TEXT[id]}`] : [],
  );
  const places = [
    '- "<id>.png" (or ".jpg", ".webp"): the main portrait. The id is the name of the person\'s entry file.',
    ...(isSeries(ctx)
      ? [
          '- "<id>--<book>.png": how the person looks in one book, with this for `<book>`:',
          ...ctx.books.map(({ title }) => `  - *${title}*: \`${slugFor(title)}\``),
        ]
      : []),
  ];
  return `${blocks(
    `# Portraits for ${ctx.name}`,
    banner(ctx),
    `When the writer asks for a portrait of a character, write a prompt for an image tool. If you can make pictures yourself, you may make the picture, too. The people's files are in "${ctx.folder}/characters/", in the format of ${file('format')}.`,
    '## The prompt',
    "Write plain sentences from the person's file alone, in this order:",
    numbered([
      `**The style.** If the header has \`${STYLE_KEY}:\`, that one: a style name from the list below, or the writer's own words. Otherwise the set's style${named}: "${styleText(style)}"`,
      `**The person.** The "## Portrait likeness" section. If it reads \`${NOT_ESTABLISHED}\`, take "## Physical description" and tell the writer so. If that reads \`${NOT_ESTABLISHED}\` as well, there is nothing to draw yet: say so and stop.`,
      isSeries(ctx)
        ? "**For one book's portrait:** add only what that book's \"## In <title>\" section says about changes to the person's looks, and nothing of the plot. If the image tool takes a reference picture, give it the main portrait and say that it is the same person, changed only as described."
        : '**No book portraits:** for a book outside a series, one main portrait is enough.',
      `**End with:** "${FRAMING}"`,
    ]),
    "Give the writer the prompt in one block that can be copied. It never contains the person's name, their secrets or events of the story.",
    `The style names:\n\n${styles.join('\n')}`,
    "## The picture's file",
    `Marrowleaf finds portraits in \`characters/\` by their file names, as PNG, JPEG or WebP:\n\n${places.join('\n')}`,
    "Keep a picture under 2 MB; about 1,000 pixels tall is plenty. There is one picture for each place, never a second one in another format. Never replace or delete a portrait that is there: replacing is the writer's, in the Characters window, which keeps a copy of the old picture.",
    'This job changes no entry, no notes page and nothing outside `characters/`.',
  )}\n`;
}

/** The texts of the prompt files by their names. */
export const promptFiles = (ctx: PromptContext): Record<string, string> => ({
  [PROMPT_FILES.format]: formatFile(ctx),
  [PROMPT_FILES.generate]: generateFile(ctx),
  [PROMPT_FILES.update]: updateFile(ctx),
  [PROMPT_FILES.portrait]: portraitFile(ctx),
});
