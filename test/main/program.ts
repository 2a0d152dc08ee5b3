import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import type { Program } from '../../src/main/app/program.ts';
import { answer, type Handlers } from '../../src/main/app/requests.ts';
import type { CloudSync } from '../../src/main/cloud/cloudSync.ts';
import { Library } from '../../src/main/library/index.ts';
import { allHandlers } from '../../src/main/requests/index.ts';
import { userData } from '../../src/main/settings/paths.ts';
import { SettingsStores } from '../../src/main/settings/stores.ts';
import { createUpdater } from '../../src/main/updater/index.ts';
import type { Channel, ChannelArgs, ChannelResult, IpcReply } from '../../src/shared/channels/index.ts';
import { type ShellWindow, scriptedDesktop } from '../../src/shell/index.ts';
import { newComputer, protectionOf } from './computer.ts';

export interface TestProgram extends Program {
  /** What happened, in order: cloud sync's calls, starts and stops, and events for the window. */
  log: string[];
  ask<C extends Channel>(channel: C, ...args: ChannelArgs<C>): Promise<IpcReply<ChannelResult<C>>>;
}

/** The main process without a window, on a computer of its own, with a cloud sync that only takes notes. */
export async function newProgram(t: TestContext, handlers: Partial<Handlers> = {}): Promise<TestProgram> {
  newComputer(t);
  const stores = new SettingsStores(protectionOf('me'));
  const log: string[] = [];
  const note = (text: string) => async () => void log.push(text);
  const send = (event: string, payload?: unknown) => void log.push(`${event} ${JSON.stringify(payload) ?? ''}`.trim());
  const loaded = await stores.loadSettings();
  const program: TestProgram = {
    version: '1.2.3',
    browser: { product: 'Browser/1', engine: 'Engine/1' },
    desktop: scriptedDesktop(join(userData(), 'desktop'), true),
    stores,
    ...loaded,
    updater: createUpdater({ version: '1.2.3', stores, settings: loaded.settings }),
    library: new Library({ getRoot: () => program.settings.libraryPath, userData }),
    watcher: { start: note('watch'), stop: note('stop watching') },
    window: { send } as unknown as ShellWindow,
    menu: { view: 'shelf', dialog: false },
    makeCloud: async () => cloudThatNotes(log),
    aiWork: new Set(),
    writing: new Set(),
    whatsNew: null,
    log,
    ask: (channel, ...args) => answer(program, channel, answers[channel], args) as Promise<IpcReply<never>>,
  };
  const answers = { ...allHandlers(program), ...handlers };
  program.cloud = await program.makeCloud?.();
  await mkdir(program.settings.libraryPath, { recursive: true });
  return program;
}

function cloudThatNotes(log: string[]): CloudSync {
  return new Proxy({} as CloudSync, {
    get: (_target, name) => {
      if (name === 'then') return undefined;
      if (name === 'status') return () => ({ state: 'ok', enabled: true });
      return (...args: unknown[]) => {
        log.push(['cloud', name, ...args].join(' '));
        return Promise.resolve();
      };
    },
  });
}
