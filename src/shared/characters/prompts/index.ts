/** All that an AI is told about building a cast: files for agents, a prompt for chat AIs, and the questions of a run. */
export { promptFiles } from './agentFiles.ts';
export { PROMPT_FILES, PROMPTS_DIR, type PromptContext } from './context.ts';
export { type EntryJob, NOTE_FIELDS, type Prompt, readPrompt, writePrompt } from './runPrompts.ts';
export { webPrompt } from './webPrompt.ts';
