import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isMainThread, Worker } from 'node:worker_threads';

// Loaded before the program: one of its threads reads from a pipe that nobody writes to, and never comes back.
if (isMainThread) {
  const pipe = join(mkdtempSync(join(tmpdir(), 'marrowleaf-pipe-')), 'pipe');
  execFileSync('mkfifo', [pipe]);
  new Worker('fs.readFileSync(workerData)', { eval: true, workerData: pipe });
}
