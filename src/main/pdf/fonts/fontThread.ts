import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { answerJobs } from '../../threads/answerJobs.ts';
import { describeFontFile, type FontFaces, groupFaces } from './describe.ts';
import { canEmbed } from './faces.ts';
import { isFontFile } from './fontFile.ts';
import type { FontJob } from './fontJobs.ts';

// The thread that opens font files.

const STYLES = ['R', 'I', 'B', 'BI'] as const;

const isNamedAsFont = (name: string) => /\.(?:ttf|otf|ttc)$/i.test(name);

function fontsIn(folder: string): string[] {
  try {
    return readdirSync(folder).flatMap((name) => (isNamedAsFont(name) ? join(folder, name) : []));
  } catch {
    return [];
  }
}

const installed = (folders: readonly string[]): FontFaces[] =>
  groupFaces(folders.flatMap(fontsIn).flatMap(describeFontFile))
    .filter(({ files }) => files.R)
    .sort((a, b) => a.family.localeCompare(b.family));

async function answer(job: FontJob): Promise<unknown> {
  if (job.kind === 'installed') return installed(job.folders);
  if (job.kind === 'describe') return job.files.map((file) => (isFontFile(file) ? describeFontFile(file) : []));
  return STYLES.filter((style) => {
    const { file, postscript } = job.faces[style] ?? {};
    return file !== undefined && isFontFile(file) && canEmbed(file, postscript);
  });
}

answerJobs(answer, () => []);
