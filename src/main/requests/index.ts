import type { Program } from '../app/program.ts';
import type { Handlers } from '../app/requests.ts';
import { aiHandlers } from './ai.ts';
import { appHandlers } from './app.ts';
import { bookHandlers } from './books.ts';
import { characterHandlers, seriesHandlers } from './characters.ts';
import { cloudHandlers } from './cloud.ts';
import { exportHandlers } from './export.ts';
import { importHandlers } from './import.ts';
import { settingsHandlers } from './settings.ts';
import { updateHandlers } from './update.ts';

/** What answers every request of the window, by area. */
export const allHandlers = (program: Program): Handlers => ({
  ...appHandlers(program),
  ...settingsHandlers(program),
  ...updateHandlers(),
  ...bookHandlers(program),
  ...characterHandlers(program),
  ...seriesHandlers(program),
  ...importHandlers(),
  ...exportHandlers(program),
  ...aiHandlers(program),
  ...cloudHandlers(program),
});
