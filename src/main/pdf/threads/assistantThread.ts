import { readFileSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';
import { deflateSync } from 'node:zlib';
import { packWords, type ShapedText } from '../fonts/shapedText.ts';
import { shaperOf } from '../fonts/shaper.ts';
import type { FromAssistant, ToAssistant } from './assistant.ts';
import { join, split } from './joined.ts';

// The assistant's own thread.

/** So many words are handed over at a time: worth a message, and there before the layout asks for them. */
const BATCH = 2000;
/** Spaces, and the place after a dash, where most lines break. A word that the layout cuts elsewhere it shapes itself. */
const BETWEEN_WORDS = /\s+|(?<=[\u2013\u2014])/;
/** What may belong to the Markdown and not to the word. */
const MARKUP = /[\\*_`[\]<>&#~^$]/;

const post = (message: FromAssistant, memory: ArrayBuffer): void => parentPort?.postMessage(message, [memory]);

function shapeWords(font: string, texts: readonly string[]): void {
  const shape = shaperOf(readFileSync(font));
  const seen = new Set<string>();
  let batch = new Map<string, ShapedText>();
  const send = (isLast = false) => {
    const shaped = packWords(batch);
    post({ font, shaped, isLast }, shaped.glyphs.buffer);
    batch = new Map();
  };
  for (const text of texts) {
    for (const word of text.split(BETWEEN_WORDS)) {
      if (!word || seen.has(word)) continue;
      seen.add(word);
      if (!MARKUP.test(word)) batch.set(word, shape(word));
      if (batch.size === BATCH) send();
    }
  }
  send(true);
}

parentPort?.on('message', (message: ToAssistant) => {
  if ('texts' in message) {
    shapeWords(message.font, message.texts);
    return;
  }
  const compressed = join(split(message.pages).map((page) => [deflateSync(page)]));
  post({ compressed }, compressed.bytes.buffer);
});
