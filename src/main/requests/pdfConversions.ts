import type { importRequests } from '../../shared/channels/import.ts';
import { PROVIDERS } from '../ai/providers.ts';
import { timeoutMs } from '../ai/timeout.ts';
import { type Program, send } from '../app/program.ts';
import type { Handlers } from '../app/requests.ts';
import { PdfConversions, pdfPageCount } from '../import/conversion/index.ts';
import { pdfConversionsDir } from '../settings/paths.ts';

type ConversionChannel = Extract<keyof typeof importRequests, `pdfconvert:${string}`>;

/** One request has ten pages read, in milliseconds. */
const LEAST_FOR_PAGES = 300_000;

/** Scanned PDFs become text by the writer's own AI service. */
export function pdfConversionHandlers(program: Program): Handlers<ConversionChannel> {
  const conversions = new PdfConversions({
    aiWork: program.aiWork,
    folder: () => pdfConversionsDir(program.settings.libraryPath),
    service(provider) {
      const { apiKey, model } = program.settings.providers[provider];
      return {
        ...{ apiKey, model: model || PROVIDERS[provider].fallbackModel },
        timeoutMs: timeoutMs(program.settings, LEAST_FOR_PAGES),
      };
    },
    send: (view) => send(program, 'pdfconvert:job', view),
  });
  return {
    'pdfconvert:pages': pdfPageCount,
    'pdfconvert:start': (file, provider, model) => conversions.start(file, provider, model),
    'pdfconvert:list': () => conversions.list(),
    'pdfconvert:resume': (id) => conversions.resume(id),
    'pdfconvert:stop'() {
      conversions.stop();
      return true;
    },
    async 'pdfconvert:discard'(id) {
      await conversions.discard(id);
      return true;
    },
    async 'pdfconvert:reveal'(file) {
      await program.desktop.showInFolder(file);
      return true;
    },
  };
}
