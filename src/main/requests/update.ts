import type { updateRequests } from '../../shared/channels/app.ts';
import type { Program } from '../app/program.ts';
import type { Handlers } from '../app/requests.ts';

/** New versions of the program. */
export const updateHandlers = (program: Program): Handlers<keyof typeof updateRequests> => ({
  'update:check': (options) => program.updater.check(options ?? {}),
  'update:pending': () => program.updater.pending(),
  'update:download': (options) => program.updater.download(options ?? {}),
  'update:dismiss': () => program.updater.dismiss(),
  'update:install': () => program.updater.install(),
  'update:later': () => program.updater.dismiss(),
  'update:staleAck': () => program.updater.ackStale(),
  'update:info'() {
    const { settings, version, updater } = program;
    const { updates, updateFrequency, updateServer, updateFallback } = settings;
    return {
      ...updates,
      ...updater.info(),
      version,
      frequency: updateFrequency,
      preference: updateServer,
      fallback: updateFallback,
    };
  },
});
