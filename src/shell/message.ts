import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** Shows a failure in a window of the system's own, for when there is none of ours to show it in. */
export async function showFailure(title: string, text: string): Promise<void> {
  if (process.platform === 'win32') (await import('./windows.ts')).showFailure(title, text);
  else await promisify(execFile)('zenity', ['--error', '--no-markup', `--title=${title}`, `--text=${text}`]);
}
