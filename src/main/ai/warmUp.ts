import { aiAllowed } from '../../shared/offline.ts';
import type { Settings } from '../../shared/settings/types.ts';
import { loadAnthropic } from './client/anthropic.ts';

/** By then, the bookshelf is read and the writer's first chapter is open. */
const AFTER_START = 20_000;

/** Loads what holds up the process for nearly half a second while nobody waits for it, if the writer has a use for it. */
export function warmUp(program: { settings: Settings }): void {
  setTimeout(() => {
    const { offlineMode, providers } = program.settings;
    if (aiAllowed(offlineMode) && providers.anthropic.apiKey) void loadAnthropic();
  }, AFTER_START).unref();
}
