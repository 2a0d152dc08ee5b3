import { answerJobs, reportProgress } from '../../threads/answerJobs.ts';
import { describeFontFile } from './describe.ts';
import { canEmbed } from './faces.ts';
import { isFontFile } from './fontFile.ts';
import type { FontJob } from './fontJobs.ts';

// The thread that opens font files.

async function answer({ question, fonts }: FontJob): Promise<void> {
  for (const { file, postscript } of fonts) {
    const isFont = isFontFile(file);
    if (question === 'faces') reportProgress(isFont ? describeFontFile(file) : []);
    else reportProgress(isFont && canEmbed(file, postscript));
  }
}

answerJobs(answer, () => []);
