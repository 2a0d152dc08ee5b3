import assert from 'node:assert/strict';
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { globSync, lstatSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { userInfo } from 'node:os';
import { join, relative } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { APP_NAME } from '../../src/shared/brand.ts';
import { Program } from '../e2e/program.ts';

/** The wine that WINEPREFIX names. What the tries leave in it is deleted when they begin. */
const prefix = process.env.WINEPREFIX ?? assert.fail('WINEPREFIX has to name a wine with a browser in it.');
const home = join(prefix, 'drive_c/users', userInfo().username);
process.env.WINEDEBUG = '-all';
delete process.env.NODE_COMPILE_CACHE; // that of another Node

/** Where an installation puts things, and where the writer's own lie. */
export const PLACES = {
  home,
  program: join(home, 'AppData/Local/Programs', APP_NAME),
  data: join(home, 'AppData/Roaming', APP_NAME),
  documents: join(home, 'Documents'),
  shortcut: join(home, `AppData/Roaming/Microsoft/Windows/Start Menu/Programs/${APP_NAME}.lnk`),
};

/** As Windows names a file of Linux. */
const nameOf = (path: string) => `Z:${path.replaceAll('/', '\\')}`;

/** Starts something in wine. */
export const start = (command: string[], env?: Record<string, string>): ChildProcess =>
  spawn('wine', command, { stdio: 'ignore', env: { ...process.env, ...env } });

/** Runs something in wine to its end. */
export async function run(...command: string[]): Promise<void> {
  const [code] = await once(start(command), 'exit');
  assert.equal(code, 0, `${command[0]} failed`);
}

/** The power goes off. */
export function cutPower(): void {
  spawnSync('wineserver', ['--kill']);
}

/** Waits until all that runs has ended by itself. */
export const awaitEnd = (): unknown => spawnSync('wineserver', ['--wait']);

/** A computer on which the program never was. */
export function clearComputer(): void {
  cutPower();
  const { program, data, documents, shortcut } = PLACES;
  if (lstatSync(documents, { throwIfNoEntry: false })?.isSymbolicLink()) rmSync(documents); // it leads to this computer's own
  for (const path of [program, data, documents, shortcut]) rmSync(path, { recursive: true, force: true });
  mkdirSync(documents);
}

/** Waits until something is there, or has gone. */
export async function until(what: string, isSo: () => unknown): Promise<void> {
  for (const late = performance.now() + 120_000; !(await isSo()); await sleep(200))
    if (performance.now() > late) assert.fail(`Two minutes passed without this: ${what}`);
}

/** Every file below a folder, by its path in there. */
export const filesIn = (folder: string): string[] =>
  globSync('**/*', { cwd: folder, withFileTypes: true })
    .filter((entry) => !entry.isDirectory())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)));

/** The folder of the version in force. */
export function folderInForce(): string {
  const [, name] = /'\.\/(one|two)\//.exec(readFileSync(join(PLACES.program, 'start.mjs'), 'utf8')) ?? [];
  return join(PLACES.program, name ?? assert.fail('start.mjs names no folder'));
}

/** Wine cannot write to a pipe of Linux, but to a file. */
const WITH_LOG = `
  log=$(mktemp); exec 3>"$log" 4<"$log"; rm "$log"; tail -n +1 -f --pid=$$ /dev/fd/4 3>&- &
  exec >&3 2>&3 </dev/null 4<&-; exec wine "$@"`;

/** Wine lacks a setting of connections, and Node then refuses to fetch anything. */
const NODE_OPTIONS = `--import=data:text/javascript,import{Socket}from'node:net';Socket.prototype.setKeepAlive=()=>{}`;

/** The installed program at work. */
export class InstalledProgram extends Program {
  constructor(documents: string, env: Record<string, string> = {}) {
    super(documents, { ...env, NODE_OPTIONS, TALLOWMARK_DOCUMENTS: nameOf(documents) });
  }

  /** On a busy computer a browser may take longer in wine than the program waits for it. */
  override async start(tries = 4): Promise<void> {
    try {
      await super.start();
    } catch (error) {
      if (tries === 1 || !/cannot be controlled/.test(this.log)) throw error;
      cutPower();
      await this.start(tries - 1);
    }
  }

  protected override command(): [string, ...string[]] {
    const file = nameOf(join(PLACES.program, 'start.mjs'));
    return ['bash', '-c', WITH_LOG, 'bash', join(PLACES.program, `${APP_NAME}.exe`), file];
  }

  /** Ends while another version is installed, which starts on the same folder. */
  async update(installer: string): Promise<void> {
    start([installer, '/S', '/RESTART'], { TALLOWMARK_DOCUMENTS: nameOf(this.documents) });
    await this.close();
  }

  async version(): Promise<string> {
    const { data } = (await this.page.evaluate(`bookApi.invoke('app:info')`)) as { data: { version: string } };
    return data.version;
  }
}
