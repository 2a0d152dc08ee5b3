import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Program } from './program.ts';

/** Starts the program and takes hold of its start-up screen. `attach` finds the main window once it is there. */
export async function startSplash(env: Record<string, string> = {}): Promise<Program> {
  const program = new Program(await mkdtemp(join(tmpdir(), 'marrowleaf-')), { MARROWLEAF_SPLASH: '1', ...env });
  program.process = program.launch();
  await program.attach('https://start.');
  return program;
}
