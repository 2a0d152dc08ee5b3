import { spawnSync } from 'node:child_process';

/** The processes of a browser that were started with this flag, on a profile below this folder. */
export function browserProcesses(flag: string, folder: string): number[] {
  const onWindows = `Get-CimInstance Win32_Process | Where-Object { $_.ProcessId -ne $PID -and $_.CommandLine -like '*${flag}*${folder}*' } | ForEach-Object ProcessId`;
  const [program, ...args] =
    process.platform === 'win32'
      ? ['powershell', '-NoProfile', '-Command', onWindows]
      : ['pgrep', '-f', `${flag}.*${folder}`];
  const { stdout } = spawnSync(program!, args, { encoding: 'utf8' });
  return stdout.split(/\s+/).filter(Boolean).map(Number);
}
