import { rm, rmdir } from 'node:fs/promises';
import { join } from 'node:path';
import { PROMPT_FILES, PROMPTS_DIR } from '../../../shared/characters/prompts.ts';

/** Clears a book's prompt files once it uses its series' cast. What others put into the folder stays. */
export async function dropPrompts(dir: string): Promise<void> {
  const folder = join(dir, PROMPTS_DIR);
  for (const file of PROMPT_FILES) await rm(join(folder, file), { force: true }).catch(() => {});
  await rmdir(folder).catch(() => {});
}
