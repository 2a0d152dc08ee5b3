import { execFileSync, fork, spawn, spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fetchInstaller } from '../src/main/updater/fetchInstaller.ts';
import { compare } from './compare.ts';

// An update of 100 MB on its way onto the computer, against curl, which downloads it, and sha512sum, which checks it.
const SIZE = 100 * 2 ** 20;

if (spawnSync('curl', ['--version']).status !== 0) {
  console.log('curl is not installed.');
  process.exit();
}

const base = await mkdtemp(join(tmpdir(), 'marrowleaf-bench-'));
const installer = join(base, 'installer');
await writeFile(
  installer,
  (function* () {
    for (let written = 0; written < SIZE; written += 2 ** 20) yield randomBytes(2 ** 20);
  })(),
);
const checksum = (file: string) => execFileSync('sha512sum', [file], { encoding: 'utf8' }).slice(0, 128);
const server = fork(join(import.meta.dirname, 'fileServer.ts'), [installer]);
const [port] = await once(server, 'message');
const release = {
  version: '2.0.0',
  releaseDate: '',
  notes: '',
  url: `http://127.0.0.1:${port}/installer`,
  size: SIZE,
  sha512: checksum(installer),
};

const downloads = join(base, 'downloads');
const curled = join(base, 'curled');
/** Runs the others. Had this process started them itself, its next steps would pay for the memory that it shared with them. */
const shell = spawn('bash', { stdio: ['pipe', 'pipe', 'inherit'] });
const clear = async () => {
  for (const path of [downloads, curled]) await rm(path, { recursive: true, force: true });
  return performance.now();
};
try {
  const before = process.memoryUsage.rss();
  let most = before;
  const watch = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss());
  }, 5);
  await fetchInstaller(release, downloads, () => {});
  clearInterval(watch);
  console.log(
    `${((most - before) / 2 ** 20).toFixed(0).padStart(5)} MB  more memory while an update of 100 MB is downloaded`,
  );
  await compare('an update of 100 MB downloaded and checked / by curl and sha512sum', {
    async ours() {
      const start = await clear();
      await fetchInstaller(release, downloads, () => {});
      return { took: performance.now() - start };
    },
    async bare() {
      const start = await clear();
      shell.stdin.write(`curl --silent --fail --output '${curled}' ${release.url}; sha512sum '${curled}'\n`);
      const [said] = await once(shell.stdout, 'data');
      if (!`${said}`.startsWith(release.sha512)) throw new Error('curl got another file');
      return { took: performance.now() - start };
    },
    rounds: 10,
  });
} finally {
  shell.kill();
  server.disconnect();
  await rm(base, { recursive: true, force: true });
}
