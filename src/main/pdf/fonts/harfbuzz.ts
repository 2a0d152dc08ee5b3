import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

/** A place in HarfBuzz's memory. */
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
  hb_buffer_set_cluster_level(buffer: Pointer, level: number): void;
  hb_buffer_set_direction(buffer: Pointer, direction: number): void;
  hb_buffer_guess_segment_properties(buffer: Pointer): void;
  hb_language_from_string(tag: Pointer, length: number): Pointer;
  hb_buffer_set_language(buffer: Pointer, language: Pointer): void;
  hb_shape(font: Pointer, buffer: Pointer, features: Pointer, count: number): void;
  hb_buffer_get_length(buffer: Pointer): number;
  hb_buffer_get_glyph_infos(buffer: Pointer, length: Pointer): Pointer;
  hb_buffer_get_glyph_positions(buffer: Pointer, length: Pointer): Pointer;
}

/** A feature is its tag, its value, and where in the text it begins and ends. */
const FEATURE = 4;
const TO_THE_END = -1;
const PAGE = 2 ** 16;

/**
 * The package's functions take a word longer to call than HarfBuzz takes to shape it, and a novel has 30,000 distinct
 * ones. So they are left out, and its WebAssembly is called directly.
 */
export class Engine {
  readonly hb: HarfBuzz;
  /** The text that is shaped, and then its glyphs. */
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

  /** Fills the buffer with a text. What comes back is where its features are, until the next call. */
  load(text: string, features: readonly (readonly [tag: string, value: number])[]): Pointer {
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
    this.hb.hb_buffer_reset(this.buffer);
    this.hb.hb_buffer_add_utf16(this.buffer, characters.byteOffset, text.length, 0, text.length);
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

/** The HarfBuzz of this thread. */
export const harfBuzz = (): Engine => {
  engine ??= new Engine();
  return engine;
};
