import type { Channel } from '../../src/shared/channels/index.ts';
import { IpcError, type ipcInvoke } from '../../src/window/app/request.ts';
import type { TestProgram } from '../main/program.ts';

/** The window's way to ask a program that has no window. */
export const requestsTo = (program: TestProgram): typeof ipcInvoke =>
  (async (channel: Channel, ...args: never) => {
    const reply = await program.ask(channel, ...(args as []));
    return reply.ok ? reply.data : Promise.reject(new IpcError(reply.error));
  }) as typeof ipcInvoke;
