import type { AiFailure, ProviderId } from '../../shared/ai/types.ts';
import { fictionText } from '../../shared/book/copyright.ts';
import { INDEX_CATEGORIES } from '../../shared/book/pdfOptions/index.ts';
import type { Manifest, PdfOptions } from '../../shared/book/types.ts';
import type { IndexPreviewRow, IndexTerm } from '../../shared/pdf/types.ts';
import type { BookReferences } from '../../shared/references/bookReferences.ts';
import { asker, Stopped } from '../ai/asker.ts';
import { AiError, complete, errorResult } from '../ai/client/index.ts';
import { pause } from '../ai/pause.ts';
import { PROVIDERS } from '../ai/providers.ts';
import { findTerms, typeset } from '../pdf/threads/typesetJob.ts';
import { sha1 } from '../sha1.ts';
import { chunkBook } from './bookParts.ts';
import { partPrompt, systemPrompt } from './prompt.ts';
import { mergeTerms, type Proposal, salvage } from './proposals.ts';

export interface IndexRun {
  provider: string;
  apiKey: string;
  /** Empty for the provider's own choice. */
  model: string;
  categories: Record<string, boolean>;
  crossRefs: boolean;
  timeoutMs: number;
  /** The notes and citations as the PDF prints them, and its pictures: they move the pages. */
  refs: BookReferences | null;
  imageDir: string;
  /** Ends the run at once, wherever it is. */
  signal: AbortSignal;
  /** The writer's own Cancel takes effect before the next question. */
  cancel: AbortSignal;
  /** The usable answers to each question so far, also of runs that failed: none is paid for again. */
  answers: Map<string, IndexedPart>;
  /** Fails when the book was deleted meanwhile: nothing more of it is sent, or paid for. */
  findBook(): Promise<unknown>;
  onProgress(progress: { fraction: number; message: string }): void;
}

interface IndexedPart {
  proposed: Proposal[];
  /** The answer came to its length limit, and what it would have gone on with is missing. */
  cut: boolean;
}

export interface GeneratedIndex {
  ok: true;
  terms: IndexTerm[];
  entries: number;
  preview: IndexPreviewRow[];
  warnings: string[];
  /** For how many parts of the book some entries may be missing. */
  partsCut: number;
  model: string;
}

const MAX_REPLY_TOKENS = 8000;

/** Has a model propose what to index, and finds where it stands in the laid-out pages. It never throws. */
export async function generateIndex(
  manifest: Manifest,
  texts: Record<string, string>,
  options: PdfOptions,
  run: IndexRun,
): Promise<GeneratedIndex | AiFailure> {
  try {
    return await generate(manifest, texts, options, run);
  } catch (error) {
    const isStop = error instanceof Stopped;
    return errorResult(isStop ? new AiError('cancelled', 'Index generation was canceled.') : error, run.provider);
  }
}

async function generate(
  manifest: Manifest,
  texts: Record<string, string>,
  options: PdfOptions,
  {
    provider,
    apiKey,
    categories,
    crossRefs,
    timeoutMs,
    refs,
    imageDir,
    signal,
    cancel,
    answers,
    findBook,
    onProgress,
    ...run
  }: IndexRun,
): Promise<GeneratedIndex> {
  if (!Object.hasOwn(PROVIDERS, provider)) throw new AiError('bad_request', 'Choose an AI provider for the index.');
  const { name, fallbackModel } = PROVIDERS[provider as ProviderId];
  if (!apiKey.trim()) throw new AiError('auth', `No API key is set for ${name}.`);
  if (INDEX_CATEGORIES.every(({ id }) => categories[id] === false))
    throw new AiError('bad_request', 'Choose at least one category to index.');

  onProgress({ fraction: 0.02, message: 'Laying out the PDF without an index to find page numbers…' });
  const parts = chunkBook(manifest, texts);
  if (!parts.length) throw new AiError('bad_request', 'The book has no text to index.');
  const job = { manifest, texts, options, context: { refs, imageDir } };
  const { pages, labels } = await typeset('pages', job, { signal });

  const model = run.model || fallbackModel;
  const system = systemPrompt(categories, crossRefs, fictionText(manifest) !== '');
  const warnings: string[] = [];
  const indexed: IndexedPart[] = [];
  const service = { provider, apiKey, model, timeoutMs };
  const ask = asker({ service, complete, pause, stop: cancel, abort: signal });
  for (const [at, part] of parts.entries()) {
    if (cancel.aborted) throw new Stopped();
    const which = `part ${at + 1} of ${parts.length}`;
    onProgress({ fraction: 0.08 + (0.85 * at) / parts.length, message: `Asking ${name} about ${which}…` });
    const question = { system, user: partPrompt(part, at + 1, parts.length) };
    const key = sha1(JSON.stringify([provider, model, question]));
    let answer = answers.get(key);
    if (!answer) {
      await findBook();
      const { text, cut } = await ask(question, MAX_REPLY_TOKENS, 'index this text');
      answer = { proposed: salvage(text), cut };
    }
    if (answer.proposed.length) {
      answers.set(key, answer);
      indexed.push(answer);
    } else warnings.push(`Part ${at + 1}: the model returned no usable entries.`);
  }

  onProgress({ fraction: 0.95, message: 'Finding page numbers…' });
  const lists = indexed.map(({ proposed }) => proposed);
  const terms = mergeTerms(lists, categories, crossRefs);
  const preview = await findTerms({ terms, pages, labels, choices: { categories, crossRefs } }, { signal });
  signal.throwIfAborted();
  const partsCut = indexed.filter(({ cut }) => cut).length;
  return { ok: true, terms, entries: preview.length, preview, warnings, partsCut, model };
}
