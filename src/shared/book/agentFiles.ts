/** Markdown files that AI agents and editors leave beside a book's chapters, and that are never chapters themselves. */

const AGENT_INSTRUCTION_FILES = ['agents.md', 'claude.md', 'claude.local.md', 'gemini.md'];

export const isAgentInstructionFile = (name: string): boolean => AGENT_INSTRUCTION_FILES.includes(name.toLowerCase());

/** Whether a Markdown file must never be taken in as a chapter: instructions, a readme, a scratch or a backup file. */
export const notAChapterFile = (name: string): boolean =>
  isAgentInstructionFile(name) ||
  name.toLowerCase() === 'readme.md' ||
  /^[._~]/.test(name) ||
  /\.(bak|orig|tmp|backup|old)\.md$/i.test(name);

/** Whether a file can be a chapter, or an entry or a page of a cast, by its name. */
export const isTextFile = (name: string): boolean => /\.md$/i.test(name) && !notAChapterFile(name);
