import { verGt } from '../../shared/versions.ts';
import type { Program } from './program.ts';

type Noted = Pick<Program, 'settings' | 'stores' | 'version' | 'whatsNew'>;

/** Finds out at the start whether this version is new on this computer: then the window tells what it brings. */
export function noteVersionAtStartup(program: Noted): void {
  const { version, settings } = program;
  const { lastRunVersion = '', firstRun = '' } = settings.updates; // as they stand in the file
  // Earlier versions did not note themselves, but their first check for updates.
  const isUpdate = lastRunVersion ? verGt(version, lastRunVersion) : firstRun !== '';
  if (isUpdate) program.whatsNew = { from: lastRunVersion, to: version };
  else if (lastRunVersion !== version) void settleVersion(program).catch(() => {});
}

/** Notes the running version as one that the writer knows. */
export async function settleVersion(program: Noted): Promise<void> {
  program.whatsNew = null;
  program.settings.updates.lastRunVersion = program.version;
  await program.stores.saveSettings(program.settings);
}
