import { createHash } from 'node:crypto';
import { appendFile, mkdir, readdir, readFile, rename, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Desktop } from './desktop.ts';
import { sealWith } from './secrets.ts';

/** One line of `record.jsonl`: what the program asked of the desktop. */
export type DesktopRecord =
  | { kind: 'dialog'; request: Parameters<Desktop['showDialog']>[0]; answer: string[] }
  | { kind: 'open' | 'link' | 'show' | 'trash'; target: string };

/**
 * The desktop of an automated run, which must neither wait for a person nor touch the machine it runs on. All of it lies
 * in `folder`: `answers/` holds a list of paths as JSON for each dialog to come, taken in the order of the file names
 * (without one, a dialog counts as cancelled); `record.jsonl` tells what was asked; `trash/` is the recycle bin. Secrets
 * are protected when `hasProtection` says so, with a key that is worth nothing.
 */
export function scriptedDesktop(folder: string, hasProtection: boolean): Desktop {
  const record = async (entry: DesktopRecord) => {
    await mkdir(folder, { recursive: true });
    await appendFile(join(folder, 'record.jsonl'), `${JSON.stringify(entry)}\n`);
  };
  const nextAnswer = async (): Promise<string[]> => {
    const answers = join(folder, 'answers');
    const [first] = (await readdir(answers).catch(() => [])).filter((name) => name.endsWith('.json')).sort();
    if (!first) return [];
    const answer = JSON.parse(await readFile(join(answers, first), 'utf8'));
    await rm(join(answers, first));
    return answer;
  };
  return {
    async showDialog(request) {
      const answer = await nextAnswer();
      await record({ kind: 'dialog', request, answer });
      return answer;
    },
    cancelDialogs() {},
    openFolder: (target) => record({ kind: 'open', target }),
    openLink: (target) => record({ kind: 'link', target }),
    showInFolder: (target) => record({ kind: 'show', target }),
    async moveToTrash(target) {
      const trash = join(folder, 'trash');
      await mkdir(trash, { recursive: true });
      const taken = new Set(await readdir(trash));
      let name = basename(target);
      for (let count = 2; taken.has(name); count++) name = `${basename(target)} ${count}`;
      await rename(target, join(trash, name));
      await record({ kind: 'trash', target });
    },
    findProtection: async (service) =>
      hasProtection ? sealWith(createHash('sha256').update(service).digest()) : undefined,
  };
}
