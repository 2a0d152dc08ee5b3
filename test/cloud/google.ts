import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Fault, Operation } from './google/faults.ts';
import type { DriveFile } from './google/files.ts';
import type { Orders } from './google/server.ts';

export { FAILURES, type Failure, type Fault, OPERATIONS, type Operation } from './google/faults.ts';

/** Starts a Google of the test's own: its sign-in and an empty Drive. With `await using` it ends with the test. */
export async function startGoogle(): Promise<Google> {
  const folder = await mkdtemp(join(tmpdir(), 'marrowleaf-google-'));
  const child = fork(join(import.meta.dirname, 'google/server.ts'), [folder], {
    execArgv: [],
    serialization: 'advanced',
  });
  const [{ port }] = await once(child, 'message');
  return new Google(child, folder, `http://127.0.0.1:${port}`);
}

/** A stand-in for Google in a process of its own, and what it is to do wrong. */
export class Google implements AsyncDisposable {
  /** Where it listens, for `MARROWLEAF_GOOGLE_URL`. */
  readonly url: string;
  /** Everything that it ever took in lies here: contents, `files.log` with their names, and `requests.log`. */
  readonly folder: string;
  #process: ChildProcess;
  #waiting = new Map<number, (result: unknown) => void>();
  #orders = 0;

  constructor(child: ChildProcess, folder: string, url: string) {
    this.url = url;
    this.folder = folder;
    this.#process = child;
    child.on('message', ({ number, result }: { number: number; result: unknown }) => {
      this.#waiting.get(number)?.(result);
      this.#waiting.delete(number);
    });
  }

  /** Both services for a client that takes their addresses, and the browser in which the writer consents. */
  get services() {
    const { url } = this;
    return {
      endpoints: {
        auth: { auth: `${url}/o/oauth2/v2/auth`, token: `${url}/token` },
        drive: { api: `${url}/drive/v3`, upload: `${url}/upload/drive/v3` },
      },
      openBrowser: async (address: string) => void (await (await fetch(address)).text()),
    };
  }

  /** Lets requests fail: `fail({ how: 'cut after', on: 'create', after: 3 })` cuts off the fourth from now on. */
  fail(fault: Fault): Promise<void> {
    return this.#order('fail', fault);
  }

  /** From now on all goes well. Requests that got no answer never get one. */
  mend(): Promise<void> {
    return this.#order('mend');
  }

  /** Access tokens are no longer good, as after an hour. */
  expire(): Promise<void> {
    return this.#order('expire');
  }

  /** The writer has taken the program's access back in their Google account. */
  revoke(): Promise<void> {
    return this.#order('revoke');
  }

  /** Each answer takes this much longer, until told otherwise. */
  delay(milliseconds: number): Promise<void> {
    return this.#order('delay', milliseconds);
  }

  /** What it was asked since this was last called. */
  seen(): Promise<Operation[]> {
    return this.#order('seen');
  }

  /** The Drive's files, the last changed first. */
  files(): Promise<DriveFile[]> {
    return this.#order('files');
  }

  content(id: string): Promise<Buffer> {
    return this.#order('content', id);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    if (this.#process.exitCode === null && this.#process.signalCode === null) {
      const ended = once(this.#process, 'exit');
      this.#process.kill('SIGKILL');
      await ended;
    }
    await rm(this.folder, { recursive: true, force: true });
  }

  #order<Name extends keyof Orders>(
    name: Name,
    ...args: Parameters<Orders[Name]>
  ): Promise<Awaited<ReturnType<Orders[Name]>>> {
    const number = ++this.#orders;
    return new Promise((done, failed) => {
      this.#waiting.set(number, done as (result: unknown) => void);
      this.#process.send({ number, name, args }, (error) => error && failed(error));
    });
  }
}
