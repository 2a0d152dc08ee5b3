import { type Engine, harfBuzz } from './harfbuzz.ts';
import type { ShapedText } from './shapedText.ts';

/** OpenType features: those to turn on, or each with its value. */
export type Features = readonly string[] | Readonly<Record<string, boolean | number>>;

const READ_ONLY = 1;
/** Both records of a glyph are five 32-bit numbers: id, mask, cluster; x advance, y advance, x offset, y offset. */
const RECORD = 5;

/** HarfBuzz's numbers for the directions of a text. */
const LEFT_TO_RIGHT = 4;
const RIGHT_TO_LEFT = 5;
/** A letter and its points are told apart, where each has a glyph. */
const LETTER_BY_LETTER = 1;

/** Gives back the memory of fonts that nobody uses any more. */
const unused = new FinalizationRegistry((free: () => void) => free());

/**
 * What turns texts into glyphs of the font in a file's bytes; `index` counts the fonts of a collection. A language picks
 * the letters that a font has for it. Without a direction, a text is read as its first letters are.
 */
export function shaperOf(
  bytes: Uint8Array,
  index = 0,
  language = '',
): (text: string, features?: Features, isRightToLeft?: boolean) => ShapedText {
  const engine = harfBuzz();
  const { hb, buffer } = engine;
  const data = engine.copy(bytes);
  const locale = language ? engine.language(language) : 0;
  const blob = hb.hb_blob_create(data, bytes.length, READ_ONLY, 0, 0);
  const face = hb.hb_face_create(blob, index);
  const font = hb.hb_font_create(face);

  const shape = (text: string, features?: Features, isRightToLeft?: boolean): ShapedText => {
    const list = features ? featureList(features) : [];
    const listed = engine.load(text, list);
    hb.hb_buffer_set_language(buffer, locale);
    if (isRightToLeft !== undefined) hb.hb_buffer_set_direction(buffer, isRightToLeft ? RIGHT_TO_LEFT : LEFT_TO_RIGHT);
    if (isRightToLeft) hb.hb_buffer_set_cluster_level(buffer, LETTER_BY_LETTER);
    hb.hb_buffer_guess_segment_properties(buffer);
    hb.hb_shape(font, buffer, listed, list.length);
    return shapedText(engine, text);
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
