import type { AiResult, ProviderId } from '../../shared/ai/types.ts';
import type { IndexAnswer, IndexRequest } from '../../shared/pdf/types.ts';
import { timeoutMs } from '../ai/timeout.ts';
import { asAiWork, type Program, send } from '../app/program.ts';
import { pdfDefaults } from '../export/preview.ts';
import { requireAllRead } from '../library/index.ts';
import { locate } from '../library/locate.ts';
import { exportReferences } from '../references/exportReferences.ts';
import { PROVIDER_IDS } from '../settings/record.ts';
import { generateIndex, type IndexRun } from './generateIndex.ts';

const LEAST_FOR_INDEX = 180_000;

/** The indexes that are being generated, one for a book at a time. */
export class BookIndexes {
  readonly #program: Program;
  readonly #running = new Map<string, { answer: Promise<AiResult<IndexAnswer>>; cancel: AbortController }>();
  /** What failed runs were answered, by book. They are used until an index is saved. */
  readonly #answers = new Map<string, IndexRun['answers']>();

  constructor(program: Program) {
    this.#program = program;
  }

  /** Generates a book's index and stores it. Who asks again while that runs gets the same one: it is paid for once. */
  generate(id: string, request: IndexRequest): Promise<AiResult<IndexAnswer>> {
    const running = this.#running.get(id);
    // One that was cancelled still waits for an answer, which the next one then has for nothing.
    if (running?.cancel.signal.aborted) return running.answer.then(() => this.generate(id, request));
    if (running) return running.answer;
    const cancel = new AbortController();
    const provider =
      PROVIDER_IDS.find((known) => known === request.provider) ??
      (this.#program.settings.defaultProvider as ProviderId);
    const answer = asAiWork(
      this.#program,
      (signal) => this.#generate(id, { ...request, provider }, signal, cancel.signal),
      provider,
    ).finally(() => this.#running.delete(id));
    this.#running.set(id, { answer, cancel });
    return answer;
  }

  cancel(id: string): void {
    this.#running.get(id)?.cancel.abort();
  }

  async #generate(
    id: string,
    { provider, model, categories, crossRefs: wantsCrossRefs, pdf }: IndexRequest & { provider: ProviderId },
    signal: AbortSignal,
    cancel: AbortSignal,
  ): Promise<AiResult<IndexAnswer>> {
    const { library, settings } = this.#program;
    if (pdf) await library.updateMeta(id, { pdf });
    const { manifest, texts, unread, dir } = await library.loadAllChapters(id);
    requireAllRead(manifest, unread, 'The index was not made');

    const saved = settings.providers[provider];
    const crossRefs = wantsCrossRefs !== false;
    const chosen = Object(categories) as Record<string, boolean>;
    const answers = this.#answers.get(id) ?? new Map();
    this.#answers.set(id, answers);
    const result = await generateIndex(manifest, texts, pdfDefaults(manifest), {
      provider,
      apiKey: saved?.apiKey ?? '',
      model: model || saved?.model || '',
      categories: chosen,
      crossRefs,
      timeoutMs: timeoutMs(settings, LEAST_FOR_INDEX),
      refs: await exportReferences(library, id, manifest, texts),
      imageDir: dir,
      signal,
      cancel,
      answers,
      findBook: () => locate(library, id),
      onProgress: (progress) => send(this.#program, 'index:progress', { id, ...progress }),
    });
    if (!result.ok) return result;

    const { terms, warnings, partsCut, ...made } = result;
    const { entries, preview } = made;
    // A model can spend its whole reply on thinking: that is no reason to lose an index.
    if (!terms.length && (await library.readIndex(id))?.entries) {
      this.#answers.delete(id);
      const message = 'The model returned no usable entries, so the book keeps the index it has. Try another model.';
      return { ok: false, error: { kind: 'empty', message } };
    }
    const generated = new Date().toISOString();
    const data = { version: 1 as const, generated, provider, model: made.model, categories: chosen, crossRefs };
    await library.saveIndex(id, { ...data, entries, preview, terms });
    this.#answers.delete(id);
    return { ...made, warnings, partsCut, generated, provider };
  }
}
