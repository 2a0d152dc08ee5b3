import { NOT_ESTABLISHED } from '../entry.ts';
import { BUNDLE_END, BUNDLE_MORE, bundleMark } from '../reply/bundle.ts';
import { mayChange } from './agentFiles.ts';
import { blocks, isSeries, type PromptContext } from './context.ts';
import { formatText, notesHelp, rulesText } from './format.ts';

export interface WebPromptOptions {
  job?: 'generate' | 'update';
  /** The title of the book whose chapters go along. */
  book: string;
  /** "all", or which chapters. */
  chapters?: string;
  /** The name of the file that the writer attaches. */
  upload: string;
  /** How many entries the file holds. */
  entries?: number;
  /** The name that the result is to have. */
  zip?: string;
}

/** What the writer pastes into a chat AI beside the file with the chapters. */
export function webPrompt(
  ctx: PromptContext,
  { job = 'generate', book, chapters = 'all', upload, entries = 0, zip = 'characters.zip' }: WebPromptOptions,
): string {
  const isUpdate = job === 'update' && entries > 0;
  const place = ctx.books.findIndex(({ title }) => title === book) + 1;
  const read = chapters === 'all' ? `the whole manuscript of *${book}*` : `the manuscript of *${book}*, ${chapters}`;
  return `${blocks(
    `Please ${isUpdate ? 'update' : 'build'} the character database of my ${ctx.kind} *${ctx.name}* from the attached file, in exactly the format below: my writing app, Marrowleaf, imports what you give back.${
      isSeries(ctx) ? ` *${book}* is book ${place} of ${ctx.books.length} in the series *${ctx.name}*.` : ''
    }`,
    '## The attached file',
    `\`${upload}\` holds ${
      entries
        ? `first the ${entries} entries that are already in the database, each after a line "${bundleMark('characters/<id>.md')}", and then `
        : ''
    }${read}. Each chapter begins with a "# " heading.`,
    '## The job',
    isUpdate
      ? blocks('Add what these chapters show to the database.', mayChange(ctx, { web: true }))
      : [
          'Read every chapter, in order, and write an entry for every person who appears or is named. Note for each person what each chapter shows, and which chapter it is. Join two names into one person only where the text makes it plain. Drop people who are only named in passing and never act or speak.',
          entries > 0 &&
            'The people who are in the database already keep their entries: write only those who are missing.',
        ]
          .filter(Boolean)
          .join(' '),
    '## Rules',
    rulesText(ctx),
    '## What to give back',
    `A zip named \`${zip}\` with one "characters/<id>.md" for each person ${
      isUpdate ? 'whom you added or changed, each complete: the existing text with your additions' : 'whom you wrote'
    }. Add "notes/pov.md" and "notes/open-questions.md" when they have content, and nothing else.`,
    `If you cannot offer a file to download, put every file into one code block, in this layout:\n\n${[
      '```text',
      bundleMark('characters/marit-fenn.md'),
      '---',
      'id: marit-fenn',
      '…the rest of the entry…',
      bundleMark('notes/pov.md'),
      '…',
      BUNDLE_END,
      '```',
    ].join('\n')}`,
    `If that is too long for one answer, stop after a complete file and end with the line "${BUNDLE_MORE}". When I say "continue", go on with the next file.`,
    `Ask me nothing first, and do not summarise the book. What is unclear becomes \`${NOT_ESTABLISHED}\` and a line in "notes/open-questions.md".`,
    formatText(ctx, { web: true }),
    '## Notes pages',
    notesHelp(ctx, { web: true }),
  )}\n`;
}
