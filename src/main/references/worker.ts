import { parentPort } from 'node:worker_threads';
import { referenceData } from '../../shared/references/bookReferences.ts';
import { type CitationEngine, makeEngine } from '../../shared/references/citationEngine.ts';
import { prepareReferences } from '../../shared/references/prepare.ts';
import type { CslStyle } from '../../shared/references/types.ts';
import { messageOf } from '../libraryError.ts';
import type { FromThread, ReferenceAnswer, ReferenceJob, ToThread } from './thread.ts';

// The thread that prepares the references of books.

const engines = new Map<string, CitationEngine>();

/** The engine of a format and language, made once. */
function exportEngine(style: CslStyle): CitationEngine {
  const key = `${style.format}|${style.lang}`;
  const engine = engines.get(key) ?? makeEngine({ style: style.style, locale: style.locale, lang: style.lang });
  engines.set(key, engine);
  return engine;
}

function prepare({ manifest, texts, sources, style }: ReferenceJob): ReferenceAnswer {
  let engine: CitationEngine | null = null;
  let noEngine: string | undefined;
  try {
    engine = style && exportEngine(style);
  } catch (error) {
    noEngine = messageOf(error);
  }
  const refs = prepareReferences(manifest, texts, { sources, engine });
  return { refs: refs && referenceData(refs), ...(noEngine && { noEngine }) };
}

const post = (message: FromThread): void => parentPort?.postMessage(message);

parentPort?.on('message', ({ id, job }: ToThread) => {
  try {
    post({ id, answer: prepare(job) });
  } catch (error) {
    post({ id, failure: messageOf(error) });
  }
});
