import type { Program } from '../app/program.ts';
import type { Handlers } from '../app/requests.ts';
import { aiHandlers } from './ai.ts';
import { appHandlers } from './app.ts';
import { bookHandlers } from './books.ts';
import { characterHandlers, seriesHandlers } from './characters.ts';
import { cloudHandlers } from './cloud.ts';
import { exportHandlers } from './export.ts';
import { importHandlers } from './import.ts';
import { pdfConversionHandlers } from './pdfConversions.ts';
import { settingsHandlers } from './settings.ts';
import { updateHandlers } from './update.ts';

/** What answers every request of the window, by area. */
export const allHandlers = (program: Program): Handlers => ({
  ...appHandlers(program),
  ...settingsHandlers(program),
  ...updateHandlers(program),
  ...bookHandlers(program),
  ...characterHandlers(program),
  ...seriesHandlers(program),
  ...importHandlers(program),
  ...pdfConversionHandlers(program),
  ...exportHandlers(program),
  ...aiHandlers(program),
  ...cloudHandlers(program),
});
