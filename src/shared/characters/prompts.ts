/** The folder beside a set's characters with what AI clients that work in the folder are told. */
export const PROMPTS_DIR = 'prompts';

/** The files that the program writes there. */
export const PROMPT_FILES = [
  'characters-format.md',
  'characters-generate.md',
  'characters-update.md',
  'characters-portrait.md',
];

const BUNDLED_FILE = /^[ \t]*={3,}[ \t]*[`*_]*[^\s`*][^\n`*]*\.(?:md|markdown|txt)[`*_]*[ \t]*={3,}[ \t]*$/im;
const HEADER_START = /^---[ \t]*\n\s*(?:id|name):/m;

/** Whether a text holds several files in one, as an AI gives a cast back. */
export const looksLikeBundle = (text: string): boolean => {
  const lines = text.replace(/\r\n?/g, '\n');
  return BUNDLED_FILE.test(lines) || HEADER_START.test(lines);
};
