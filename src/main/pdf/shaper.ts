import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { ShapedText } from './shapedText.ts';

/** OpenType features: those to turn on, or each with its value. */
export type Features = readonly string[] | Readonly<Record<string, boolean | number>>;

type Pointer = number;

/** What is used of HarfBuzz's own functions. */
interface HarfBuzz {
  readonly memory: WebAssembly.Memory;
  __wasm_call_ctors(): void;
  malloc(size: number): Pointer;
  free(at: Pointer): void;
  hb_blob_create(data: Pointer, length: number, mode: number, userData: Pointer, destroy: Pointer): Pointer;
  hb_blob_destroy(blob: Pointer): void;
  hb_face_create(blob: Pointer, index: number): Pointer;
  hb_face_destroy(face: Pointer): void;
  hb_font_create(face: Pointer): Pointer;
  hb_font_destroy(font: Pointer): void;
  hb_buffer_create(): Pointer;
  hb_buffer_reset(buffer: Pointer): void;
  hb_buffer_add_utf16(buffer: Pointer, text: Pointer, length: number, from: number, count: number): void;
  hb_buffer_guess_segment_properties(buffer: Pointer): void;
  hb_language_from_string(tag: Pointer, length: number): Pointer;
  hb_buffer_set_language(buffer: Pointer, language: Pointer): void;
  hb_shape(font: Pointer, buffer: Pointer, features: Pointer, count: number): void;
  hb_buffer_get_length(buffer: Pointer): number;
  hb_buffer_get_glyph_infos(buffer: Pointer, length: Pointer): Pointer;
  hb_buffer_get_glyph_positions(buffer: Pointer, length: Pointer): Pointer;
}

const READ_ONLY = 1;
/** Both records of a glyph are five 32-bit numbers: id, mask, cluster; x advance, y advance, x offset, y offset. */
const RECORD = 5;
/** A feature is its tag, its value, and where in the text it begins and ends. */
const FEATURE = 4;
const TO_THE_END = -1;
const PAGE = 2 ** 16;

/**
 * The package's functions take a word longer to call than HarfBuzz takes to shape it, and a novel has 30,000 distinct
 * ones. So they are left out, and its WebAssembly is called directly.
 */
class Engine {
  readonly hb: HarfBuzz;
  readonly buffer: Pointer;
  #heap = new Int32Array();
  /** Room for the text that is shaped and for its features. */
  #room: Pointer = 0;
  #roomSize = 0;

  constructor() {
    const file = fileURLToPath(import.meta.resolve('harfbuzzjs/dist/harfbuzz.wasm'));
    const nothing = () => 0;
    const abort = () => {
      throw new Error('The text could not be shaped.');
    };
    const { exports } = new WebAssembly.Instance(new WebAssembly.Module(readFileSync(file)), {
      wasi_snapshot_preview1: { proc_exit: abort },
      env: {
        _abort_js: abort,
        _setitimer_js: nothing,
        _emscripten_runtime_keepalive_clear: nothing,
        emscripten_resize_heap: (size: number) => this.#grow(size >>> 0),
      },
    });
    this.hb = exports as unknown as HarfBuzz;
    this.hb.__wasm_call_ctors();
    this.buffer = this.hb.hb_buffer_create();
  }

  /** All of HarfBuzz's memory. It moves when it grows, so this is asked for again after each call. */
  get heap(): Int32Array {
    const { buffer } = this.hb.memory;
    if (this.#heap.buffer !== buffer) this.#heap = new Int32Array(buffer);
    return this.#heap;
  }

  /** Puts bytes into HarfBuzz's memory, until `free`. */
  copy(bytes: Uint8Array): Pointer {
    const at = this.#allocate(bytes.length);
    new Uint8Array(this.hb.memory.buffer).set(bytes, at);
    return at;
  }

  /** Puts the text and its features where HarfBuzz reads them. Good until the next call. */
  lend(text: string, features: readonly (readonly [tag: string, value: number])[]): Pointer {
    const size = features.length * FEATURE * 4 + text.length * 2;
    if (size > this.#roomSize) {
      const room = this.#allocate(2 * size);
      this.hb.free(this.#room);
      this.#room = room;
      this.#roomSize = 2 * size;
    }
    const { heap } = this;
    let at = this.#room / 4;
    for (const [tag, value] of features) {
      heap[at++] = Buffer.from(tag.padEnd(4).slice(0, 4), 'latin1').readInt32BE();
      heap[at++] = value;
      heap[at++] = 0;
      heap[at++] = TO_THE_END;
    }
    const characters = new Uint16Array(heap.buffer, at * 4, text.length);
    for (let index = 0; index < text.length; index++) characters[index] = text.charCodeAt(index);
    return this.#room;
  }

  /** HarfBuzz's own record of a language. */
  language(tag: string): Pointer {
    const at = this.copy(Buffer.from(tag));
    const language = this.hb.hb_language_from_string(at, tag.length);
    this.hb.free(at);
    return language;
  }

  #allocate(size: number): Pointer {
    const at = this.hb.malloc(size);
    if (at === 0) throw new Error('There is not enough memory for the font.');
    return at;
  }

  #grow(size: number): boolean {
    const { memory } = this.hb;
    const more = size - memory.buffer.byteLength;
    try {
      if (more > 0) memory.grow(Math.ceil(more / PAGE));
      return true;
    } catch {
      return false;
    }
  }
}

let engine: Engine | undefined;

/** Gives back the memory of fonts that nobody uses any more. */
const unused = new FinalizationRegistry((free: () => void) => free());

/**
 * What turns texts into glyphs of the font in a file's bytes; `index` counts the fonts of a collection. A language picks
 * the letters that a font has for it.
 */
export function shaperOf(
  bytes: Uint8Array,
  index = 0,
  language = '',
): (text: string, features?: Features) => ShapedText {
  engine ??= new Engine();
  const { hb, buffer } = engine;
  const shapes = engine;
  const data = shapes.copy(bytes);
  const locale = language ? shapes.language(language) : 0;
  const blob = hb.hb_blob_create(data, bytes.length, READ_ONLY, 0, 0);
  const face = hb.hb_face_create(blob, index);
  const font = hb.hb_font_create(face);

  const shape = (text: string, features?: Features): ShapedText => {
    const list = features ? featureList(features) : [];
    const lent = shapes.lend(text, list);
    hb.hb_buffer_reset(buffer);
    hb.hb_buffer_add_utf16(buffer, lent + list.length * FEATURE * 4, text.length, 0, text.length);
    hb.hb_buffer_set_language(buffer, locale);
    hb.hb_buffer_guess_segment_properties(buffer);
    hb.hb_shape(font, buffer, lent, list.length);
    return shapedText(shapes, text);
  };
  unused.register(shape, () => {
    hb.hb_font_destroy(font);
    hb.hb_face_destroy(face);
    hb.hb_blob_destroy(blob);
    hb.free(data);
  });
  return shape;
}

const featureList = (features: Features): (readonly [string, number])[] =>
  Array.isArray(features)
    ? features.map((tag) => [tag, 1])
    : Object.entries(features).map(([tag, on]) => [tag, Number(on)]);

/** Where the glyphs of shaped texts are kept, many texts to an array. */
let store = new Int32Array();
let used = 0;
const STORE_SIZE = 2 ** 14;

/** What HarfBuzz made of a text. */
function shapedText({ hb, buffer, heap }: Engine, text: string): ShapedText {
  const count = hb.hb_buffer_get_length(buffer);
  const infos = hb.hb_buffer_get_glyph_infos(buffer, 0) / 4;
  const positions = hb.hb_buffer_get_glyph_positions(buffer, 0) / 4;
  if (used + 2 * count > store.length) {
    store = new Int32Array(Math.max(STORE_SIZE, 2 * count));
    used = 0;
  }
  const start = used;
  let width = 0;
  let isPlain = count === text.length;
  let isOffset = false;
  for (let at = 0; at < count; at++) {
    const info = infos + at * RECORD;
    const position = positions + at * RECORD;
    const advance = heap[position]!;
    store[used++] = heap[info]!;
    store[used++] = advance;
    width += advance;
    if (heap[info + 2] !== at) isPlain = false;
    if (heap[position + 2] !== 0 || heap[position + 3] !== 0) isOffset = true;
  }
  const each = <T>(read: (at: number) => T) => Array.from({ length: count }, (_, at) => read(at * RECORD));
  const offset = (at: number) => [heap[positions + at + 2]!, heap[positions + at + 3]!] as const;
  const cluster = (at: number) => heap[infos + at + 2]!;
  return {
    width,
    count,
    glyphs: store,
    start,
    offsets: isOffset ? each(offset) : undefined,
    characters: isPlain ? undefined : charactersOf(text, each(cluster)),
  };
}

/** The characters that each glyph stands for: those of its cluster, for the cluster's first glyph. */
const charactersOf = (text: string, clusters: readonly number[]): string[] => {
  const starts = [...new Set(clusters)].sort((a, b) => a - b);
  const unread = new Map(starts.map((start, at) => [start, text.slice(start, starts[at + 1])]));
  return clusters.map((start) => {
    const characters = unread.get(start) ?? '';
    unread.delete(start);
    return characters;
  });
};
